/*
 * Runs a viewfinder tool that takes over the view until it is closed; subclasses supply the tool's
 * name and what a press does. Begin puts this one into open_, the single slot for an open finder,
 * stops walking and hides the sticks. OnFrame then passes on escape and presses. Close just turns
 * the node off, and OnDisable gives back the walking and the sticks. MakeRoom closes the finder
 * for a film and may begin it again afterwards.
 */
#include "app/activity/kit/KitFinder.h"

#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/QueltInput.h"
#include "app/room/places/CloseViewBack.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// A press on a button is for the button.
bool OnButton() {
  const auto* rays = EventSystem::Current() ? EventSystem::Current()->node().Get<RayModule>() : nullptr;
  const PointerEvent* hand = rays ? rays->Pointer(RayModule::FirstHand + 1) : nullptr;
  const Node* over = hand ? hand->over() : nullptr;
  // A hand on the virtual screen hits the screen as a whole; the second test finds what is drawn
  // under the pointer there.
  if (over && over->Get<QueltVirtualScreenInput>()) over = Hits::First(UI::QueltScreen::PointerPosition()).node.Get();
  return over && over->Above<::Button>();
}

}  // namespace

void KitFinder::CloseAny() {
  if (KitFinder* finder = open_->Get()) finder->Close();
}

// Has to come after Begin, which sets comesBack_ to true again.
void KitFinder::OnlyForNow(std::string_view tool) {
  if (KitFinder* finder = open_->Get(); finder && finder->Tool() == tool) finder->comesBack_ = false;
}

void KitFinder::Begin() {
  KitWindow::Close();
  // Before open_ is set, or the finder would close itself.
  CloseAny();
  open_ = Ref<KitFinder>(*this);
  openedAt_ = Clock::RealTime();
  comesBack_ = true;
  node().SetActive(true);
  QueltMoveLock::Hold(this);
  ScreenTurns::Aside->Listen(this, &KitFinder::MakeRoom);
  ScreenTurns::Begins->Listen(this, &KitFinder::Close);  // nothing is seen beside it
  if (!DeviceManager::IsMobile() && !DeviceManager::IsHeadset()) QueltPointerMode::Capture();
  ShowSticks(false);
  SayKeys();
  Opened();
}

// Nobody walks meanwhile, and a finger on the room turns the view.
void KitFinder::ShowSticks(bool shown) {
  PCPlayerUiManager* controls = PCPlayerUiManager::Instance.Get();
  // hidSticks_ tells whether this finder hid them. ShowSticks(true) on one that never did
  // exchanges false for false and returns, so OnDisable then leaves the controls alone.
  if (std::exchange(hidSticks_, !shown) == !shown || !controls || EditMode::IsOn()) return;
  controls->enableAllAnalogs(shown);
}

void KitFinder::Close() { node().SetActive(false); }

void KitFinder::MakeRoom(bool film) {
  const bool here = open_->Get() == this;
  if (film && here) {
    Close();
    // Set when a film closes this finder while it is open; after the film, Begin runs unless
    // another finder has opened meanwhile.
    aside_ = comesBack_;
  } else if (!film && std::exchange(aside_, false) && !AnyOpen()) {
    Begin();
  }
}

void KitFinder::OnDisable() {
  // Another finder may hold the slot by now; its entry must stay.
  if (open_->Get() == this) open_ = Ref<KitFinder>();
  QueltMoveLock::Drop(this);
  ShowSticks(true);
}

void KitFinder::OnFrame() {
  if (EditMode::IsOn() || !QueltKit::HasTool(Tool())) return Close();
  if (Keyboard::WentDown(Key::Escape)) {
    Keyboard::Take(Key::Escape);
    return Escape();
  }
  Watch();
  // Pressed is asked before the time, so a press within the first 0.4 seconds is used up without
  // effect: opened at 10, a space at 10.3 is claimed and does nothing, one at 10.5 counts.
  if (Listens() && Pressed() && Clock::RealTime() > openedAt_ + Calm) Press();
}

bool KitFinder::Pressed() const {
  if (QueltInput::ControllerPressed(QueltHand::Right, QueltControllerButton::Trigger)) return !OnButton();
  if (Keyboard::WentDown(Key::Space) && !Editing::EditTypingFocus::Active()) {
    QueltKeyClaims::UsedSpace();
    return true;
  }
  const Mouse* mouse = DeviceManager::IsDesktop() ? Mouse::Current() : nullptr;
  if (!mouse || !mouse->WentDown()) return false;
  const Hit hit = Hits::First(Mouse::Pointer());
  return !hit || !hit.node->Above<::Button>();
}

// ---- its look

void KitFinder::AddWayOut(std::string_view tip) {
  CloseViewBack::AddTo(node(), "closeView.back", {this, &KitFinder::Close}, tip).node().name = "Close";
}

Label& KitFinder::Plate(Node& parent) {
  Image& plate = Factory::Panel(parent, "Plate", ColorRole::Surface, 12);
  PlayPaper::Under(plate.node());
  // Not a pointer target, so that a click on the plate reaches what lies behind it.
  plate.pointerTarget = false;
  Factory::Row(plate, 0, {12, 12, 5, 5});
  plate.node().Add<ContentFitter>(
      [](ContentFitter& fit) { fit.SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred); });
  Label& words = CreatorUI::Words(plate, "", TextRole::BodyStrong);
  words.SetTags(false).SetWrap(false).pointerTarget = false;
  return words;
}

void KitFinder::Border(Node& box, Color colour, float width) {
  struct Line {
    const char* name;
    Vector2 from, to, size;
  };
  // Anchors stretch a strip along its edge, and size adds only the thickness: at width 2, Below is
  // as wide as the box and 2 high.
  for (const Line& line : {Line{"Below", {0, 0}, {1, 0}, {0, width}},
                           {"Above", {0, 1}, {1, 1}, {0, width}},
                           {"Left", {0, 0}, {0, 1}, {width, 0}},
                           {"Right", {1, 0}, {1, 1}, {width, 0}}}) {
    Box& side = Factory::Rect(box, line.name);
    side.SetAnchors(line.from, line.to).SetAnchoredPosition({}).SetSizeDelta(line.size);
    side.node().Add<Image>([&](Image& image) {
      image.SetColor(colour);
      image.pointerTarget = false;
    });
  }
}

void KitFinder::SayKeys(Label& label, std::string_view key) {
  // Kept, so that Begin can say the line again for the device and cursor mode of each opening.
  keysLine_ = label;
  keys_ = key;
  SayKeys();
}

void KitFinder::SayKeys() {
  const char* device = DeviceManager::IsMobile()                                      ? ".touch"
                       : DeviceManager::IsDesktop() && QueltPointerMode::FreeCursor() ? ".free"
                                                                                      : "";
  if (keysLine_) keysLine_->SetText(QueltLoc::Get(keys_ + device));
}

}  // namespace Quelt::Creator
