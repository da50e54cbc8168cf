#include "app/room/WalkHint.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/kit/KeyLine.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/VisualArea.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/room/QueltReactionWheel.h"
#include "base/AlongGround.h"
#include "base/Rects.h"
#include "base/data/Settings.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/Control.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;

namespace {
constexpr std::string_view KnowsHowToWalk = "QUELT.KnowsHowToWalk";
constexpr double Patience = 4;                       // seconds in which most have found it out
constexpr double LookEvery = 0.5, FirstLook = 0.01;  // seconds; the first once it has its place, before one sees it
constexpr double LongEnough = 6;                     // seconds
constexpr float Step = 0.4f, Turned = 25;            // metres and degrees that count
constexpr float Elsewhere = 1;                       // metres from where they came

// The bag and its keys, for example.
bool HasNeighbours(const Node& card) {
  return std::ranges::any_of(card.parent()->children(), [&](const Node* one) { return one != &card && one->active(); });
}

// What can be pressed in the room, such as the pages of a poster that one stands before.
bool LiesOnButtons(const Box& card) {
  constexpr float Reach = 5;  // metres
  const Camera* eye = Camera::Main();
  const Rect here = ClearOfCards::AreaOf(card);
  const auto below = [&](const Control* control) {
    const std::optional<Rect> area = ClearOfCards::AreaOf(*control->node().Get<Box>(), *eye);
    return area && Overlap(*area, here);
  };
  return eye && std::ranges::any_of(Canvas::All(), [&](const Canvas* canvas) {
           return canvas->kind() == Canvas::Kind::World &&
                  Distance(canvas->node().position(), eye->node().position()) < Reach &&
                  std::ranges::any_of(canvas->node().AllBelow<Control>(false), below);
         });
}
}  // namespace

void WalkHint::OnFrame() {
  const auto& person = node().Need<PlayerNetworkSetup>();
  const CameraOrbit* view = CameraOrbit::Current();
  if (!person.mine || DeviceManager::IsHeadset() || Settings::Int(KnowsHowToWalk, 0)) return SetEnabled(false);
  if (!person.avatarLoaded || !view) return;
  if (!turned_) {
    turned_ = view->xDeg;
    came_ = person.node().position();
    since_ = Clock::RealTime();
  }
  // Whoever has found it out knows it, also once a film has put them back to where they were.
  if (const PlayerMovement* legs = PlayerMovement::Instance()) way_ += legs->CurrentMoveSpeed * Clock::Delta();
  if (FlatDistance(person.node().position(), came_) > Elsewhere) way_ = std::max(way_, Elsewhere);
  looked_ = looked_ || std::abs(view->xDeg - *turned_) > Turned;
  const bool walked = way_ > Step;
  if ((walked && looked_) || read_ > LongEnough) {
    Settings::SetInt(KnowsHowToWalk, 1);
    Settings::Save();
    return SetEnabled(false);
  }
  // People who arrange the space, write scripts, read or listen don't need the hint, but its place. Others may not walk
  // now.
  const bool busy = EditMode::IsOn() || !PlayerMovement::MayWalk() || QueltPointerMode::IsHeld() || ScreenBusy::Now() ||
                    QueltReactionWheel::IsOpen() || (*ScreenNews::Wait)() || WordsInRoom::AreSaid() ||
                    (*InteractableFocus::Elsewhere)();
  if (busy)
    Hide();
  else if (shown_ != std::pair(walked, looked_) && Clock::RealTime() - since_ > Patience)
    Show(walked, looked_);
  if (!card_) return;
  const Box& box = *card_->node().Get<Box>();
  if (Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + LookEvery;
    onButtons_ = LiesOnButtons(box) || WordsInRoom::LieUnder(PixelArea(box.node(), box.rect()));
  }
  card_->node().SetActive(!HasNeighbours(card_->node()));
  card_->body().Get<Box>()->SetOffstage(onButtons_);  // it keeps its place, or it would come back
  if (!card_->IsSeen() || onButtons_) return;
  read_ += Clock::RealDelta();
  RoomForWords::Cover(ClearOfCards::AreaOf(box).top());
}

void WalkHint::OnDisable() { Hide(); }

void WalkHint::Hide() {
  shown_.reset();
  if (card_) Destroy(std::exchange(card_, nullptr)->node());
}

// Below one's own feet, for which the view makes room: higher up it would lie on what one looks at, for as long as it
// stays.
void WalkHint::Show(bool walked, bool looked) {
  constexpr int BelowButtons = 20;
  Hide();
  shown_ = {walked, looked};
  nextLook_ = Clock::RealTime() + FirstLook;
  card_ = ScreenPlaces::Add(ScreenPlace::Bottom, "WalkHint", BelowButtons);
  Box& row = CreatorUI::Row(card_->body(), "Hint", 12);
  QueltUIFactory::Size(row, -1, -1, 0);  // no wider than its words
  CreatorUI::Icon(row, walked ? "visibility" : "directions_walk", 24, ColorRole::Info);
  Box& words = CreatorUI::Column(row, "Words", 0);
  QueltLoc::Arguments keys;
  for (Key key : {Key::W, Key::A, Key::S, Key::D}) keys.push_back(Keyboard::Label(key));
  if (!walked) KeyLine::Add(words, "Walk", TextRole::BodyStrong, ColorRole::TextPrimary).Say("world.walk", keys);
  if (looked) return;
  const bool second = !walked;
  CreatorUI::Label(words, "world.look", second ? TextRole::Caption : TextRole::BodyStrong,
                   second ? ColorRole::TextSecondary : ColorRole::TextPrimary)
      .SetWrap(false);
}
