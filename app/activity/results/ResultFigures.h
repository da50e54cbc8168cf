#pragma once
#include <set>
#include <string>
#include <vector>

namespace Quelt::Creator {

// What the results of the person here say beside their scores: how they did in each quiz, at the first try, and what is
// worth another look.
struct ResultFigures {
  struct Tried {
    int right = 0, asked = 0;
    float Percent() const { return 100 * static_cast<float>(right) / static_cast<float>(asked); }  // once asked
  };
  struct Missed {
    std::string quiz, question;
  };
  static Tried FirstTry(const std::set<std::string>* quizzes = nullptr);  // all, or these
  static std::vector<Missed> Review();

  struct Quiz {
    std::string name, words;  // words: as QuizVerdict::Standing has them
    bool passed = false, failed = false;
  };
  static std::vector<Quiz> Quizzes();  // whose results people may see
  static bool Failed();                // one of them

  struct List {
    std::string title;
    bool finished = false, didAll = false;
    double seconds = 0;  // that it took
    int done = 0, required = 0;
    std::vector<std::string> left;  // what the required tasks are called that weren't done
    std::set<std::string> quizzes;  // that it asks for
  };
  static std::string Tasks();        // "9 of 10 done"; empty where there are none
  static std::vector<List> Lists();  // those that have more to say

  static std::string Clock(double seconds);  // "1:02:05"
  static std::string Short(std::string_view words, size_t most, size_t kept);
};

}  // namespace Quelt::Creator
