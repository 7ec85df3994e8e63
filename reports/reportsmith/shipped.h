// Reports as texts that come with a company.
#pragma once
#include "definition.h"
#include "questions.h"

// False with a fault: where it stands, and what is wrong.
bool read_shipped(const std::string& path, Definition& report, std::string& fault);
// One more prompt on the launch screen. kind: text date yes_no number
void add_question(Definition& report, const std::string& caption, const std::string& kind, const std::string& preset,
                  const std::string& help);
// The usual place and mask of its kind, where none is given. A question without a place would never be asked.
void complete_question(Definition& report, size_t line, const QuestionKind& kind);
void place_questions(Definition& report);
// All lists look alike: title and firm, the page, the titles of the columns over a rule.
void add_usual_heading(Definition& report);
