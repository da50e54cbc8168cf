#pragma once
#include <set>

#include "app/activity/questions/QuizDef.h"

namespace Quelt::Creator {

// How the sections, questions and pools of a quiz hang together, and the changes that keep it so.
class QuizParts {
 public:
  // ---- how it is
  static std::string SectionOf(const QuizDef& quiz, const QuizItem& item);  // the first, if it names none that exists
  static std::set<std::string_view> InPools(const QuizDef& quiz, std::string_view but = {});  // of all others but this
  struct Row {
    std::string section;  // where it stands
    std::string item;     // none: the section itself
    std::string pool;     // that it is drawn from
    int number = 0;       // of a question, from 1
    bool operator==(const Row&) const = default;
  };
  static std::vector<Row> Rows(const QuizDef& quiz);  // as one reads them

  // ---- changing it. They answer the id of what is new.
  static void Reorder(QuizDef& quiz, const std::string& section, int from, int to);  // among the rows of the section
  static void ReorderPool(QuizDef& quiz, const std::string& pool, int from, int to);
  static void Move(QuizDef& quiz, const std::string& item, int step);
  static std::string Duplicate(QuizDef& quiz, const std::string& item);
  static std::string Paste(QuizDef& quiz, QuizItem copied, const std::string& after);
  static void Delete(QuizDef& quiz, const std::string& item);
  static std::string AddSection(QuizDef& quiz, const std::string& language);
  static std::string AddPool(QuizDef& quiz, const std::string& section);
  static std::string AddQuestion(QuizDef& quiz, std::string_view type, const std::string& section,
                                 const std::string& after);
  // A question for each row that was copied from a spreadsheet; answers how many.
  static int AddRows(QuizDef& quiz, std::string_view type, const std::string& section, const std::string& language,
                     std::string_view rows);
  static void PutInPool(QuizDef& quiz, const std::string& pool, const std::string& question, bool in);
  static void ChangeType(QuizItem& item, std::string_view type, const std::string& language);

 private:
  static std::vector<QuizItem*> Beside(QuizDef& quiz, const std::string& section, bool pooled);
};

}  // namespace Quelt::Creator
