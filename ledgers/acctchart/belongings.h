// What belongs to a user stands under his ID: his place in groups, his own settings and printers, and the documents of the
// salesman whose record names him. Who gets another ID keeps all of that. Who is taken out loses it: the next one with that
// ID would have his rights, and see what is his.
#pragma once
#include <map>
#include "../../document/kept.h"

class Belongings
{
public:
    explicit Belongings(MMD* users);  // as they are on file
    // Once the record says what the screen does. The links of the passwords tell where each line stood.
    void follow_in_groups(u16 passwords);
    bool follow_elsewhere() const;  // false: something of his can't be written now, and the user knows why
    const std::string* id_now(const std::string& before) const;  // null: it stays; empty: he was taken out

private:
    void follow_in(u16 line, const std::vector<std::string>& before);
    bool follow_in_settings() const;
    bool follow_at_printers(u16 dbcur) const;
    bool follow_as_salesmen(u16 dbcur) const;

    MMD* users_;
    std::vector<std::string> names_, lists_;
    std::map<std::string, std::string> called_now_;  // by the ID on file; empty = taken out
};
