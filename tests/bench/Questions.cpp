/*
 * Times how question types are built, used and summed up. The first two measures show a question
 * on a real screen, one rebuilding it each time and one dragging the mouse through its text; the
 * third gives each type 10,000 answers and keeps the slowest.
 */
#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/data/Assets.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Somebody is asked a question.
struct Asked {
  Stage stage{StartQuelt};
  Node& screen = stage.Add("Screen");
  Own<QuizPlayContext> play;
  Asked() {
    screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Match, {1920, 1080}}); });
    screen.Add<PointerTester>();
    stage.Frame();
  }
  // Clears the screen and starts with a fresh context, so a run takes over nothing from the one
  // before. The context stays in play afterwards, where question.pen reads what was marked.
  void Show(const char* type, Json data) {
    CreatorUI::Clear(screen);
    play = Make<QuizPlayContext>();
    play->item.id = "q1";
    play->item.type = type;
    play->item.data = std::move(data);
    play->language = "en";
    QuestionTypes::Get(type)->BuildPlayer(CreatorUI::Column(screen, "Column", 8).SetSize({900, 1000}), *play);
  }
};

}  // namespace

// A word search of 14 x 14 cells is built and drawn.
MEASURE("question.show", "ms") {
  Asked one;
  QuizItem item;
  QuestionTypes::Get("words")->FromRow(
      item, {"Evaporate", "Vapour", "Glacier", "Rivers", "Condensing", "Streams", "Thunder", "Clouds"}, "en");
  item.data["size"] = 14;
  return 1000 * Quickest(10, [&] {
           one.Show("words", item.data);
           one.stage.Frame();
         });
}

// The pen reaches one more word of a text of 4,000 characters.
MEASURE("question.pen", "ms") {
  Asked one;
  // 12 characters and 190 times 21 more make 4,002.
  std::string passage = "The [water] ";
  while (passage.size() < 4000) passage += "runs down to the sea ";
  one.Show("highlight", {{"passage", {{"en", passage}}}});
  one.stage.Run(0.5);
  const ::Label& words = *one.stage.Find("Passage").Below<::Label>();
  const Rect box = words.box().rect();
  // A point just inside the upper left corner of the text, where the first line begins.
  const Vector3 first = words.node().world().Point({box.x + 8, box.y + box.height - 14, 0});
  const Vector2 begin{first.x, first.y};
  one.stage.MoveMouse(begin);
  one.stage.Frame();
  one.stage.HoldMouse(true);
  one.stage.Frame();
  float along = 0;
  // Timed once as a whole, since the pen only moves forward: 20 steps of 30, with the button held
  // down all the while.
  const double all = Quickest(1, [&] {
    for (int i = 0; i < 20; ++i) {
      one.stage.MoveMouse(begin + Vector2{along += 30, 0});
      one.stage.Frame();
    }
  });
  one.stage.HoldMouse(false);
  one.stage.Frame();
  const size_t marked = (*one.play->state)["on"].size();
  // Also keeps the division below from dividing by zero.
  Expect(marked > 5, "The pen marked nothing");
  return all * 1000 / static_cast<double>(marked);
}

// The chart of what 10,000 people answered, in the slowest type.
MEASURE("question.summary", "ms") {
  Stage stage(StartQuelt);
  double slowest = 0;
  for (const Own<IQuestionType>& type : QuestionTypes::All()) {
    QuizItem item;
    if (auto text = Assets::Read("questions/" + std::string(type->Id()) + ".json"))
      item = Record::Read<QuizItem>(*text).OrDefault();
    // A type without a usable example file is measured with its own default question.
    if (item.data.empty()) item.data = type->CreateDefault("en");
    const bool typed = type->Group() == "write";
    std::vector<Json> answers;
    // Typed answers have 2,000 different texts, each given five times; the other types get the
    // same two choices from everybody.
    for (int i = 0; i < 10000; ++i)
      answers.push_back(typed ? Json(std::to_string(i % 2000) + " litres") : Json::array({"a", "c"}));
    slowest = std::max(slowest, Quickest(3, [&] { type->Summary(item, answers, "en"); }));
  }
  return slowest * 1000;
}
