// What a grower statement or its check will post, a temporary record. It ends at the first empty amount; a
// statement's account behind the last amount is the balancing one.
#pragma once

namespace rec::journal_list
{
constexpr int amount = 1;  // lines: decimal text on statements, cents on checks

// Relations
constexpr int account = 1, pc1 = 2;
}  // namespace rec::journal_list
