/*
 * Puts a microphone button into the head of a window and moves it to the upper right of the screen
 * while the window's card leaves that spot free. AddTo makes one under a root canvas, and OnCreate
 * builds two buttons, of which Follow shows the one that fits the recorder's state. OnLateFrame
 * asks HasItsPlace where it should stand; Move then changes its parent, scale and anchors, and
 * isInPlace_ keeps the outcome for the plate, the ground and the next frame.
 */
#include "app/room/MicInWindow.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/Repaint.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/MainSceneUI.h"
#include "app/room/QueltMicIndicator.h"
#include "app/room/QueltSharedHud.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Group.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr const char* Name = "Microphone";
constexpr float Side = 8, Above = 6;  // as far as the plate reaches beyond the button, as in the bar

QueltButton& AddButton(Node& to, std::string name, char32_t glyph, std::string_view tip, std::string_view word) {
  QueltButton& made = Factory::IconButton(to, std::move(name), glyph, tip);
  made.clicked.Listen(Action<>([] {
    if (auto* recorder = PhotonRecorderManager::Instance.Get()) recorder->SwitchSoundStatus();
  }));
  BarWord::AddToTop(made, word, true);
  return made;
}

}  // namespace

// May be called again for the same window: one that is there already stays, and where
// BehindWindows has a page it is removed instead.
void MicInWindow::AddTo(Node& head) {
  const Canvas* window = Canvas::Of(head);
  if (!MainSceneUI::Instance || !window) return;
  Node* before = window->Root().node().Find(Name);
  if (BehindWindows::HasPage()) {
    if (before) DestroyNow(*before);
    return;
  }
  if (before) return;
  Box& box = Factory::Rect(head, Name);
  // The new box was added last, behind the cross. With a title, the cross and this one there are
  // three children, so it goes to 1 and the cross moves on to 2.
  box.node().SetIndex(static_cast<int>(head.children().size()) - 2);  // the cross is the last
  box.node().Add<MicInWindow>([&](MicInWindow& made) { made.head_ = head; });
}

void MicInWindow::Show(const Node& window, bool on) {
  Node* own = window.Find(Name);
  if (!own) return;
  // The node stays active while unseen, so its place is still followed; ignored by the layout, it
  // leaves no gap in the head.
  Group& group = own->Need<Group>();
  group.SetAlpha(on);
  group.SetBlocksHits(on);
  group.SetInteractable(on);
  own->Need<LayoutSize>().SetIgnored(!on);
}

void MicInWindow::OnCreate() {
  node().Add<QueltPaper>([](QueltPaper& paper) { paper.SetEnabled(false); });
  Factory::Row(node(), 0);
  node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Image& plate = Factory::Panel(node(), "Plate", ColorRole::Background, 16);
  plate.pointerTarget = false;
  plate.box().Fill(-Side, -Above, -Side, -Above);
  Factory::Size(plate).SetIgnored(true);
  ScreenPieces::Add(plate.box(), {.rank = ScreenRank::Bar});  // messages keep clear of it
  live_ = AddButton(node(), "MicMute", 0xE029, "scene.micOff.tip", "scene.micOff.word");
  muted_ = AddButton(node(), "MicUnmute", 0xE02B, "scene.micOn.tip", "scene.micOn.word");
  QueltMicIndicator::Build(*live_, *muted_);
  if (auto* recorder = PhotonRecorderManager::Instance.Get()) recorder->changed.Listen(this, &MicInWindow::Follow);
  Follow();
}

void MicInWindow::Follow() {
  const auto* recorder = PhotonRecorderManager::Instance.Get();
  const bool open = recorder && recorder->GetVoiceStatus();
  live_->node().SetActive(open);
  muted_->node().SetActive(recorder && !open);
  node().Child("Plate")->SetActive(recorder && isInPlace_);
}

void MicInWindow::OnLateFrame() {
  const Canvas* canvas = head_ ? Canvas::Of(*head_) : nullptr;
  if (!canvas || !canvas->enabled()) return;
  // This comes first, for the ground and the order in the head below depend on isInPlace_.
  if (const bool has = HasItsPlace(); has != isInPlace_) Move(has);
  TakeGround();
  if (!isInPlace_) StandBesideCross();  // the buttons of a window may come into its head later
  if (isInPlace_) node().Get<Box>()->SetOffstage(head_->parent()->Get<Box>()->offstage());
}

bool MicInWindow::HasItsPlace() const {
  const Canvas& canvas = Canvas::Of(*head_)->Root();
  if (DeviceManager::IsHeadset() || canvas.kind() == Canvas::Kind::World) return false;
  const float growth = QueltSharedHud::Growth() / QueltPhoneSize::Of(canvas);
  const Vector2 corner = QueltSharedHud::Corner(QueltSharedHud::Top) / QueltPhoneSize::Of(canvas);
  const Vector2 screen = canvas.node().Get<Box>()->size();
  const Vector2 plate = (node().Get<Box>()->size() + Vector2{2 * Side, 2 * Above}) * growth;
  // In units of the canvas, from its lower left. With a screen of 1920 by 1080, a corner of (20,
  // -16), a button of 48 by 48 and a growth of 1, the plate is 64 by 60 and its place starts at
  // (1836, 1004).
  const Rect place{screen.x - corner.x - plate.x, screen.y + corner.y - plate.y, plate.x, plate.y};
  const std::array<Vector3, 4> card = head_->parent()->Get<Box>()->Corners();
  const float scale = canvas.Scale();
  return !Overlap(
      place, {card[0].x / scale, card[0].y / scale, (card[2].x - card[0].x) / scale, (card[2].y - card[0].y) / scale});
}

void MicInWindow::StandBesideCross() {
  const Node* cross = head_->Child("Close");
  if (!cross || node().index() == cross->index() - 1) return;
  // Leaving its old position shifts what follows. From 0 with the cross at 3 it goes to 2; from 4
  // with the cross at 2 it takes 2 and pushes the cross to 3.
  node().SetIndex(cross->index() - (node().index() < cross->index()));
}

// Beside a light window, a dark plate would be the first thing that one sees. There it has a ground of its own: that of
// the window may lie only under its card.
void MicInWindow::TakeGround() {
  const bool isLight = QueltPaper::IsWindow(*head_);
  auto& paper = *node().Get<QueltPaper>();
  if (paper.enabled() == isInPlace_ && paper.window == isLight) return;
  paper.window = isLight;
  paper.slate = !isLight;
  paper.SetEnabled(isInPlace_);
  Repaint(node());
}

void MicInWindow::Move(bool toItsPlace) {
  isInPlace_ = toItsPlace;
  Node& canvas = Canvas::Of(*head_)->Root().node();
  node().SetParent(toItsPlace ? &canvas : head_.Get(), Keep::Local);
  Box& box = *node().Get<Box>();
  box.SetOffstage(false);
  Repaint(node());
  Follow();
  if (toItsPlace) {
    const float larger = QueltPhoneSize::Of(*canvas.Get<Canvas>()), growth = QueltSharedHud::Growth();
    const Vector2 corner = QueltSharedHud::Corner(QueltSharedHud::Top);
    node().SetLocalScale(One * (growth / larger));
    box.SetAnchors({1, 1}).SetPivot({1, 1});
    // The box ends at the buttons, so it stands further in by the plate's margin: with the corner
    // at 20 and both factors at 1 it is at -28, and the plate reaches to -20.
    box.SetAnchoredPosition(Vector2{-corner.x - Side * growth, corner.y - Above * growth} / larger);
  } else {
    node().SetLocalScale(One);
    StandBesideCross();
  }
  BarWord::Fit(node());
}
