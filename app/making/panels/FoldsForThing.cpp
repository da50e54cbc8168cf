/*
 * Decides in every frame whether a panel's card stands open or is folded to a strip with its
 * title, going by the chosen thing, the pointer and the mouse buttons. OnFrame settles whether the
 * card may fold at all, then WatchCard looks for a reason to fold, or WatchTitle for one to come
 * back. Both push `changesAt_` ahead until their condition has held long enough. Fold makes the
 * change, and PlaceTitle builds the strip and lines it up with the card. `thing_` is set last, so
 * that both watchers can compare with the frame before.
 */
#include "app/making/panels/FoldsForThing.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "engine/animation/Tween.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// One entry that the cards share. A card takes itself out at the start of its frame, and WatchCard
// enters it again while the pointer is on it and something is chosen.
PerRun<Ref<FoldsForThing>> pointedAt;

bool Holds(const Box& box, Vector2 pixel) { return box.Contains(pixel, Canvas::Of(box.node())->view()); }

// The right and middle buttons count too: a drag with any of the three puts off the timed folding
// and the timed return. Without a mouse, nothing is held.
bool IsHeld(const Mouse* mouse) {
  return mouse && (mouse->Held() || mouse->Held(Mouse::RightButton) || mouse->Held(Mouse::Middle));
}

bool IsAtPanelOfThing(Vector2 pixel) {
  const Box* panel = ObjectPanel::IsOpen() ? CreatorUI::FindCard(ObjectPanel::Instance->node()) : nullptr;
  return panel && Holds(*panel, pixel);
}

// In the space itself, or in its panel.
bool IsAtThing(Vector2 pixel) { return !Editing::EditPointerOverUi::Chrome(pixel) || IsAtPanelOfThing(pixel); }

}  // namespace

bool FoldsForThing::IsPointedAt() { return bool(*pointedAt); }

bool FoldsForThing::IsFolded(const Node& panel) {
  const auto* folds = panel.Below<FoldsForThing>();
  return folds && folds->folded_;
}

bool FoldsForThing::ComesBack(Node& panel) {
  if (!IsFolded(panel)) return false;
  auto& folds = *panel.Below<FoldsForThing>();
  // Fold clears `isUsed_`, so it has to be set afterwards.
  folds.Fold(false);
  folds.isUsed_ = true;  // the pointer is on its way
  return true;
}

// Phones have room for one panel anyway, and before the eyes of who wears a headset none covers the space.
bool FoldsForThing::MayFold() const {
  const Canvas* canvas = Canvas::Of(node());
  return canvas && canvas->enabled() && canvas->kind() == Canvas::Kind::Overlay && !DeviceManager::IsMobile();
}

// Without a title, resting the pointer there can't bring the card back: that takes ComesBack, an
// empty selection or a call of Fold.
bool FoldsForThing::NeedsTitle() const { return !hasButton || !hasButton(); }

void FoldsForThing::OnFrame() {
  const bool stood = std::exchange(stood_, MayFold());
  if (*pointedAt == this) *pointedAt = nullptr;
  if (!stood_) {
    if (folded_) Fold(false);
    return;
  }
  RuntimeMadeObject* thing = QueltInspectorTabs::Selected();
  // What was chosen before the card could fold counts as known. Else it would look newly chosen in
  // this frame and fold the card at once.
  if (!stood) {
    thing_ = thing;
    isUsed_ = isLeft_ = isKnown_ = false;
  }
  if (folded_)
    WatchTitle(thing);
  else
    WatchCard(thing);
  thing_ = thing;
}

// Whoever has placed a thing from here may place another, however long they look at it. They turn to the thing with a
// press, or when they go to its panel.
void FoldsForThing::WatchCard(RuntimeMadeObject* thing) {
  constexpr double PassesBy = 0.35;  // seconds
  const double now = Clock::RealTime();
  const Vector2 pointer = Mouse::Pointer();
  const Mouse* mouse = Mouse::Current();
  const bool isOther = !(thing_ == thing), isPointedAt = Holds(*node().Get<Box>(), pointer),
             isPressed = mouse && mouse->WentDown();
  // In a slow frame, the pointer that began to drag something out of here may be far away already.
  if (isPressed) isLeft_ = !isPointedAt && !PointerModule::Holds(node()) && IsAtThing(pointer);
  isUsed_ = isUsed_ || isPointedAt;
  isKnown_ = isKnown_ || isPointedAt;
  if (thing && isPointedAt) *pointedAt = this;
  // The pointer has to stay at the thing's panel for the whole time, with no button held, after it
  // was on this card. If the last frame that breaks this is at 10.0, the card folds in the first
  // one from 10.35 on.
  if (!thing || isOther || !isKnown_ || IsHeld(mouse) || !IsAtPanelOfThing(pointer)) changesAt_ = now + PassesBy;
  if (!thing || isPointedAt || UI::RoomForWork::IsWanted() || CreatorUI::InUse(node())) return;
  // In the frame of a press, only its place counts. Otherwise the card folds when the time is up,
  // or at once for a newly chosen thing if the last press was out there or nobody has used the
  // card yet.
  if (isPressed ? isLeft_ : now >= changesAt_ || (isOther && (isLeft_ || !isUsed_))) Fold(true);
}

void FoldsForThing::WatchTitle(RuntimeMadeObject* thing) {
  constexpr double Rests = 0.12, NothingChosen = 0.6;  // seconds
  const double now = Clock::RealTime();
  const Vector2 pointer = Mouse::Pointer();
  const Mouse* mouse = Mouse::Current();
  PlaceTitle();
  title_->node().SetActive(NeedsTitle());
  // A button that was already down when the pointer reached the title doesn't count, so dragging
  // something across it opens nothing. A press on the title itself does.
  const bool isMeant = NeedsTitle() && Holds(*title_, pointer) && (!IsHeld(mouse) || mouse->WentDown()),
             isFree = !thing && !IsHeld(mouse) && !Holds(*node().Get<Box>(), pointer);
  // A change of the chosen thing starts the wait again, even with the pointer at rest on the
  // title.
  if ((!isMeant && !isFree) || !(thing_ == thing))
    changesAt_ = now + (thing ? Rests : NothingChosen);
  else if (now >= changesAt_ || (isMeant && mouse && mouse->WentDown()))
    Fold(false);
}

void FoldsForThing::Fold(bool fold) {
  folded_ = fold;
  isUsed_ = isLeft_ = isKnown_ = false;
  changesAt_ = Clock::RealTime();
  Group& group = node().Need<Group>();
  group.SetBlocksHits(!fold);
  Tween::StopAll(group);
  if (fold) PlaceTitle();
  // Reads `folded_` when it runs, not when it is made. Folding runs it at once, so the title is
  // there while the card fades out; coming back leaves the title until the card has faded in.
  const auto done = [this] { title_->node().SetActive(folded_ && NeedsTitle()); };
  if (fold) done();
  Tween::FadeTo(group, fold ? 0 : 1, UI::QueltMotion::Reduced() ? 0 : UI::QueltMotion::Fast())
      .InRealTime()
      .OnDone({this, done});
}

// Its words stand where they do on the card, so only what is below them comes and goes.
void FoldsForThing::PlaceTitle() {
  const Box& card = *node().Get<Box>();
  const Box& head = *node().Child("Head")->Get<Box>();
  const Label& said = *head.node().Below<Label>();
  const auto onCard = [&](const Box& box, Vector2 at) {
    return node().world().Inverse().Point(box.node().world().Point({at.x, at.y, 0}));
  };
  // Made at the first fold, beside the card and not in it, so that it doesn't fade with the card's
  // group.
  if (!title_) {
    title_ = Factory::Panel(*node().parent(), "Folded", ColorRole::Surface, 16).box();
    Factory::Stretch(Factory::Outline(*title_, "Edge", ColorRole::Border, 16).box());
    words_ = CreatorUI::Words(*title_, "", TextRole::Subheading);
    words_->SetWrap(false);
    words_->pointerTarget = false;
    CreatorUI::Icon(*title_, "expand_more", 22).box().SetAnchors({1, 0.5f}).SetAnchoredPosition({-26, 0});
    UI::ScreenPieces::Add(*title_);
  }
  // Both are measured down from the card's top, in its own units. With the top at 300 and a head
  // from 288 to 248, `above` is 12 and `below` 52: the strip is 64 high, with the same 12 under
  // the head as over it.
  const float top = card.rect().top(), above = top - onCard(head, {0, head.rect().top()}).y,
              below = top - onCard(head, {0, head.rect().y}).y;
  title_->SetShape(card.shape()).SetSize({card.width(), below + above});
  title_->node().SetLocalScale(node().localScale());
  const Rect words = said.box().rect();
  const Vector3 begins = onCard(said.box(), {words.x, words.top()});
  words_->SetText(said.text());
  words_->box()
      .SetAnchors({0, 1})
      .SetPivot({0, 1})
      .SetAnchoredPosition({begins.x - card.rect().x, begins.y - top})
      .SetSize(words.size());
}

}  // namespace Quelt::Creator
