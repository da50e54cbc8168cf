#pragma once
#include "app/activity/scoring/ScoreEvents.h"

namespace Quelt::Creator {

// What can earn points and badges: a row for each event of the other features, and how it is heard.
struct ScoreSources {
  static void Boot();

 private:
  static void AddQuizzes();  // in QuizScores.cpp
  static void AddTasks();    // in TaskScores.cpp
};

}  // namespace Quelt::Creator
