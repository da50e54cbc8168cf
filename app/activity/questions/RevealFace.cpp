/*
 * Builds cards with two sides lying over each other and turns them by squeezing their width to
 * nothing and back. Show paints the plate and edge at once, then either swaps the sides directly
 * or starts a turn that OnFrame carries on, swapping them halfway and calling AfterTurn at the
 * end. Shaking is separate: a small component on the target moves it and rests when done.
 */
#include "app/activity/questions/RevealFace.h"

#include <cmath>
#include <numbers>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/QueltEffects.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

class ShakeOnce final : public Component {
 public:
  void Begin() {
    // A shake that starts during another keeps the first home; taking the shifted place instead
    // would let the target drift.
    if (time_ < 0) home_ = node().localPosition();
    time_ = 0;
    Wake();
  }
  void OnFrame() override {
    if (time_ < 0) return Rest();
    time_ += Clock::RealDelta() / RevealFace::Seconds;
    // Three full swings that die away: a twelfth of the way through, the target is 8 * 11 / 12,
    // about 7.3, aside. At the end the offset is exactly 0, which puts it back home.
    const float aside = time_ < 1 ? std::sin(6 * Pi * time_) * 8 * (1 - time_) : 0;
    node().SetLocalPosition(home_ + Vector3{aside, 0, 0});
    if (time_ >= 1) time_ = -1;
  }

 private:
  float time_ = -1;
  Vector3 home_;
};

Node& AddSide(Node& card, const char* name, float spacing, const Padding& padding) {
  Box& side = CreatorUI::Column(card, name, spacing, padding);
  side.Fill();
  // The group lets Show fade a whole side at once.
  side.node().Need<::Group>();
  return side.node();
}

}  // namespace

RevealFace& RevealFace::Make(Node& grid, int index, const std::string& id, std::string_view title,
                             std::string_view content) {
  Box& card = CreatorUI::Card(grid, "Card_" + id, ColorRole::Surface, 14, 0, 0);
  // With its column layout the card would stack the two sides; without it, each can fill the card.
  DestroyNow(*card.node().Get<ColumnLayout>());
  RevealFace& face = card.node().Add<RevealFace>();
  face.plate = card.node().Get<Image>();

  Node& back = AddSide(card, "Middle", 4, {});
  back.Get<ColumnLayout>()->SetAlign(Align::MiddleCenter);
  CreatorUI::Icon(back, "help", 30, ColorRole::TextMuted);
  CreatorUI::Words(back, std::to_string(index + 1), TextRole::BodyStrong, ColorRole::TextMuted)
      .SetAlign(AlignX::Center, AlignY::Middle);
  face.back = back;

  Node& front = AddSide(card, "Words", 4, {14, 14, 10, 10});
  CreatorUI::Words(front, title, TextRole::Overline, ColorRole::Success)
      .SetTags(false)
      .SetUpperCase(true)
      .SetWrap(true);
  ::Label& text = CreatorUI::Words(front, content);
  text.SetTags(false).SetItalic(true).SetWrap(true).SetOverflow(Overflow::Ellipsis);
  // The text takes the height that is left and may shrink below its own, so that long content ends
  // in an ellipsis.
  Factory::Size(text, -1, -1, 1, 1).SetMinHeight(0);
  face.front = front;
  return face;
}

void RevealFace::Show(bool up, QuizLook::State state, bool animate) {
  const bool rests = state == QuizLook::Rest, missed = state == QuizLook::Missed;
  const Color tone = QuizLook::Tone(node(), state);
  // The themed image is switched off so that it does not compete with the colour set on the plate
  // next.
  if (auto* themed = plate->node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  plate->SetColor(rests ? UI::QueltPaper::At(node(), ColorRole::Surface) : tone.WithAlpha(missed ? 0.08f : 0.16f));
  CreatorUI::Edge(node(), rests ? UI::QueltPaper::At(node(), ColorRole::Border) : tone.WithAlpha(missed ? 0.4f : 0.8f),
                  1);
  turnTo_ = up;
  if (animate) {
    turn_ = 0;
    Wake();
    return;
  }
  Turn(up);
  front->Need<::Group>().SetAlpha(missed ? 0.6f : 1);
}

void RevealFace::Turn(bool up) {
  back->SetActive(!up);
  front->SetActive(up);
}

void RevealFace::OnFrame() {
  if (turn_ < 0) return Rest();
  // Capped at 1, so a long frame still ends the turn exactly.
  turn_ = std::min(turn_ + Clock::RealDelta() / Seconds, 1.0f);
  if (!UI::QueltMotion::Reduced())
    node().SetLocalScale({std::abs(std::cos(Pi * turn_)), 1 + 0.06f * std::sin(Pi * turn_), 1});
  // The sides change when the card is at its narrowest. Comparing with the active side makes this
  // happen once in a turn.
  if (turn_ >= 0.5f && front->active() != turnTo_) Turn(turnTo_);
  if (turn_ < 1) return;
  turn_ = -1;
  node().SetLocalScale(One);
  if (turnTo_) UI::QueltPop::On(node(), 0.07f);
  // Taken out before it is called, so the callback can set another one or start a new turn without
  // losing it.
  const Action<> then = std::exchange(AfterTurn, {});
  if (then) then();
}

void RevealFace::Shake(Box* target) {
  if (target && !UI::QueltMotion::Reduced()) target->node().Need<ShakeOnce>().Begin();
}

}  // namespace Quelt::Creator
