/*
 * Shows a row of icons and turns pointer events into a value from 1 up to the size. Build makes
 * the steps, whose buttons and QuizScaleStep components report back to the one scale. Enter and
 * Exit only preview a value, while Press locks the scale and passes the value on; from then on all
 * three do nothing. Each change of look goes through Paint.
 */
#include "app/activity/questions/rating/QuizScale.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltIconSprites;

namespace {

constexpr std::string_view Faces5[]{"sentiment_sad", "sentiment_dissatisfied", "sentiment_neutral",
                                    "sentiment_satisfied", "sentiment_very_satisfied"};
constexpr std::string_view Faces3[]{"sentiment_dissatisfied", "sentiment_neutral", "sentiment_satisfied"};
constexpr std::string_view Tones5[]{"#F87171", "#FB923C", "#FBBF24", "#A3E635", "#34D399"};
constexpr std::string_view Tones3[]{"#F87171", "#FBBF24", "#34D399"};

// A size of 3 takes the short table and every other size the long one, where indexes past the end
// use the last entry: size 7 with index 6 gives five[4].
std::string_view Of(const std::string_view (&three)[3], const std::string_view (&five)[5], int size, int index) {
  return size == 3 ? three[std::clamp(index, 0, 2)] : five[std::clamp(index, 0, 4)];
}

// Tells the scale which step the pointer is on. Pressing down counts as entering, so a touch,
// which does not hover first, lights the step too.
class QuizScaleStep final : public Component, public EnterHandler, public ExitHandler, public DownHandler {
 public:
  Ref<QuizScale> owner;
  int value = 0;
  void OnPointerEnter(PointerEvent&) override { owner->Enter(value); }
  void OnPointerExit(PointerEvent&) override { owner->Exit(value); }
  void OnPointerDown(PointerEvent&) override { owner->Enter(value); }
};

}  // namespace

QuizScale& QuizScale::Build(Node& row, const Look& look, Action<int> pick) {
  QuizScale& scale = row.Add<QuizScale>();
  scale.look_ = look;
  scale.pick_ = std::move(pick);
  for (int i = 0; i < look.size; ++i) {
    Box& step = Factory::Rect(row, "Answer_" + std::to_string(i));
    Factory::Size(step, look.step, look.step, 0, 0);
    // This transparent image makes the whole step the button's target. The icon covers just 86% of
    // it, 55 of 64, and lets the pointer through.
    Image& area = step.node().Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
    Button& button = step.node().Add<Button>([&](Button& made) {
      made.target = area;
      made.tinted = false;
    });
    button.SetInteractable(!look.locked);
    button.restsUntil = look.opens;
    button.clicked.Listen({&scale, [&scale, i] { scale.Press(i + 1); }});
    const float size = std::round(look.step * 0.86f);
    Image& icon = QueltIconSprites::Make(step, "Icon", look.stars ? "star" : Of(Faces3, Faces5, look.size, i), size,
                                         {1, 1, 1, 1});
    icon.pointerTarget = false;
    icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetSize({size, size}).SetAnchoredPosition({});
    scale.marks_.push_back(icon);
    step.node().Add<QuizScaleStep>([&](QuizScaleStep& made) {
      made.owner = scale;
      made.value = i + 1;
    });
  }
  scale.Paint(look.chosen);
  return scale;
}

// With lit at 3, stars 0 to 2 are filled, but of the faces only index 2 gets its tone and grows,
// while the others turn muted. With 0 nothing is chosen and all faces share the secondary colour.
void QuizScale::Paint(int lit) {
  for (int i = 0; i < static_cast<int>(marks_.size()); ++i) {
    Image* mark = marks_[static_cast<size_t>(i)].Get();
    if (!mark) continue;
    if (look_.stars) {
      QueltIconSprites::Set(mark, i < lit ? "star_fill" : "star");
      mark->SetColor(UI::QueltPaper::At(node(), i < lit ? ColorRole::Warning : ColorRole::TextSecondary));
      continue;
    }
    const bool chosen = i == lit - 1;
    mark->SetColor(chosen ? UI::QueltPaper::Legible(node(), UI::QueltTheme::Hex(Of(Tones3, Tones5, look_.size, i)))
                          : UI::QueltPaper::At(node(), lit > 0 ? ColorRole::TextMuted : ColorRole::TextSecondary));
    mark->node().SetLocalScale(One * (chosen ? 1.15f : 1.0f));
  }
}

void QuizScale::Enter(int value) {
  if (look_.locked) return;
  hover_ = value;
  Paint(value);
}

void QuizScale::Exit(int value) {
  // When the pointer goes from step 2 to 3, Enter(3) may come before Exit(2). The late exit then
  // finds hover_ at 3 and leaves the new preview alone.
  if (look_.locked || value != hover_) return;
  hover_ = 0;
  Paint(look_.chosen);
}

void QuizScale::Press(int value) {
  if (look_.locked) return;
  // Locks before pick_ runs, so another press, even one set off by the callback, sends no second
  // answer.
  look_.locked = true;
  look_.chosen = value;
  Paint(value);
  pick_(value);
}

}  // namespace Quelt::Creator
