#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "base/Assets.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

// The chart of what 10,000 people answered, in the slowest type.
MEASURE("question.summary", "ms") {
  Stage stage(StartQuelt);
  double slowest = 0;
  for (const Own<IQuestionType>& type : QuestionTypes::All()) {
    QuizItem item;
    if (auto text = Assets::Read("questions/" + std::string(type->Id()) + ".json"))
      item = Record::Read<QuizItem>(*text).OrDefault();
    if (item.data.empty()) item.data = type->CreateDefault("en");
    const bool typed = type->Group() == "write";
    std::vector<Json> answers;
    for (int i = 0; i < 10000; ++i)
      answers.push_back(typed ? Json(std::to_string(i % 2000) + " litres") : Json::array({"a", "c"}));
    slowest = std::max(slowest, Quickest(3, [&] { type->Summary(item, answers, "en"); }));
  }
  return slowest * 1000;
}
