// Writing a dialogue of 500 steps.
#include "app/activity/dialogues/studio/DialogueStudio.h"

#include "app/Start.h"
#include "app/activity/dialogues/studio/DialogueSteps.h"
#include "engine/interface/controls/TextField.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

namespace {

// Lines, and after every tenth a choice whose second answer leads on as well.
DialogueDef Long() {
  DialogueDef dialogue = DialogueLibrary::Blank("Long", "en");
  std::string last = "n1";
  for (int i = 0; dialogue.nodes.size() < 500; ++i) {
    DialogueSteps steps(dialogue, [](const std::string&) { return 100.0f; });
    const DialogueNode* before = dialogue.Node(last);
    const bool choice = i % 10 == 9;
    const std::string port = before->type == DialogueNode::Choice ? "A" : "";
    const std::string next = steps.Insert(choice ? DialogueNode::Choice : DialogueNode::Line, {last, port});
    if (!port.empty()) steps.Link(last, "B", next);
    steps.Put(next, {static_cast<float>(i % 20) * 310, static_cast<float>(i / 20) * 200});
    dialogue.Node(next)->text.Set("en", "Please do, it drips here at the spout whenever I fill it.");
    last = next;
  }
  return dialogue;
}

struct Slowest {
  double frame = 0, total = 0;
};

// Until all that is in view stands there: the whole, and its slowest frame.
template <class F>
Slowest Time(Stage& stage, F open) {
  Slowest slowest;
  const auto take = [&](auto work) {
    const double seconds = Quickest(1, work);
    slowest.frame = std::max(slowest.frame, seconds);
    slowest.total += seconds;
  };
  take(open);
  for (int i = 0; i < 20; ++i) take([&] { stage.Frame(); });
  return slowest;
}

}  // namespace

// As a map, then as a script. Their slowest frame stands beside it as `dialogue.frame`.
MEASURE("dialogue.open", "s") {
  Stage stage(StartQuelt);
  stage.Run(0.5);
  const DialogueDef dialogue = Long();
  Own<DialogueStudio> studio;
  const Slowest map = Time(stage, [&] { studio = DialogueStudio::Open(dialogue); });
  const Slowest script = Time(stage, [&] { studio->window().OpenTab(DialogueStudio::Script); });
  return std::max(map.total, script.total);
}

MEASURE("dialogue.frame", "ms") {
  Stage stage(StartQuelt);
  stage.Run(0.5);
  const DialogueDef dialogue = Long();
  Own<DialogueStudio> studio;
  const Slowest map = Time(stage, [&] { studio = DialogueStudio::Open(dialogue); });
  const Slowest script = Time(stage, [&] { studio->window().OpenTab(DialogueStudio::Script); });
  return std::max(map.frame, script.frame) * 1000;
}

// A letter in one of its lines, with the frame in which it is shown.
MEASURE("dialogue.type", "ms") {
  Stage stage(StartQuelt);
  Own<DialogueStudio> studio = DialogueStudio::Open(Long());
  studio->window().OpenTab(DialogueStudio::Script);
  stage.Run(0.5);
  stage.Click("Line_n1/Text");
  stage.Type("a");
  auto& field = *stage.Find("Line_n1/Text").Get<TextField>();
  const double frame = Quickest(50, [&] { stage.Frame(); });
  return (Quickest(50,
                   [&] {
                     field.Insert("a");
                     stage.Frame();
                   }) -
          frame) *
         1000;
}
