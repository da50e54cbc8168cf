#include "app/people/moving/PCPlayerUiManager.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/GroundOfBars.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/VisualArea.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "base/Numbers.h"
#include "base/Rects.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr float Side = 242, Bottom = 190, StickSize = 250, HandleShare = 0.42f, KnobSize = 92, ButtonSize = 118,
                PlateOpacity = 0.9f;
constexpr char32_t JumpGlyph = 0xE5D8, RunGlyph = 0xE566, WalkGlyph = 0xE536, LookGlyph = 0xE8F4;

Image& Disc(Node& parent, std::string name, ColorRole role, float size, float opacity) {
  Box& box = Factory::Rect(parent, std::move(name));
  box.SetSize({size, size});
  Image& disc = box.node().Add<Image>();
  disc.SetSprite(QueltSprites::Circle(Numbers::RoundToInt(size)));
  box.node().Add<QueltThemedImage>([&](QueltThemedImage& themed) {
    themed.role = role;
    themed.opacity = opacity;
  });
  return disc;
}

// A dark and a light line: one of them is seen on any ground.
void AddRing(Node& control, float size) {
  for (const auto& [name, role, wide] :
       {std::tuple{"Shade", ColorRole::Background, size + 6}, std::tuple{"Rim", ColorRole::TextPrimary, size}}) {
    Image& line = Disc(control, name, role, wide, 0.55f);
    line.SetSprite(QueltSprites::RoundedOutline(64, 2));  // drawn larger
    line.pointerTarget = false;
  }
}

// White, with a dark edge for the same reason.
void AddIcon(Node& control, char32_t glyph) {
  constexpr float Size = 48, Edge = 1.5f;
  const auto draw = [&](Node& parent, ColorRole role, Vector2 aside) {
    Box& icon = Factory::Icon(parent, "Icon", glyph, Size, role).box();
    Factory::Stretch(icon);
    icon.SetAnchoredPosition(aside);
  };
  Box& edge = Factory::Rect(control, "Edge");
  Factory::Stretch(edge);
  for (const Vector2 aside : {Vector2{-1, -1}, Vector2{-1, 1}, Vector2{1, -1}, Vector2{1, 1}})
    draw(edge, ColorRole::Background, aside * Edge);
  draw(control, ColorRole::TextPrimary, {});
}

// The sticks lie over the room all the time, and over what one looks for there. So at rest each is a small knob,
// fainter above words, somebody who speaks, or what one is about to use. All else appears under the thumb.
class FaintAtRest final : public Component {
 public:
  static constexpr float AtRest = 0.85f;
  static constexpr float OverSomething = 0.6f;  // its sign still has 3:1 on a white board, and on its letters
  Ref<Node> underThumb, atRest;                 // a stick's knob makes way for its handle
  bool isOn = false;                            // until the next press
  void OnLateFrame() override {
    const Node& seen = atRest ? *atRest : node();
    const Rect area = PixelArea(seen, seen.Get<Box>()->rect());
    behind_.HaveChanged(area);
    const auto* stick = node().Get<FixedJoystick>();
    const bool isHeld = stick ? stick->isSelected : node().Get<Button>()->held();
    const bool makesWay = behind_.AreRead() || (*PCPlayerUiManager::StandsStill)() ||
                          WordsInRoom::AreCutBy(area, true) || WordsInRoom::IsUsableUnder(area);
    const float goal = isHeld ? 1 : makesWay ? OverSomething : AtRest;
    underThumb->SetActive(isHeld || isOn);
    if (atRest) atRest->SetActive(!isHeld);
    if (std::exchange(goal_, goal) == goal) return;
    auto& group = *node().Get<Group>();
    Tween::StopAll(group);
    Tween::FadeTo(group, goal, QueltMotion::Fast()).InRealTime();
  }

 private:
  WordsBehind behind_;
  float goal_ = AtRest;
};

void RestFaintly(Node& control, Node& underThumb) {
  underThumb.SetActive(false);
  control.Add<Group>().SetAlpha(FaintAtRest::AtRest);
  control.Add<FaintAtRest>([&](FaintAtRest& made) { made.underThumb = underThumb; });
}

FixedJoystick& AddStick(Node& screen, std::string name, char32_t glyph) {
  Image& touched = Disc(screen, std::move(name), ColorRole::Background, StickSize, 0);
  // Light enough to see the floor through it, and the way that a guide shows there.
  Image& plate = Disc(touched.node(), "Plate", ColorRole::Background, StickSize, 0.4f);
  plate.pointerTarget = false;
  AddRing(plate.node(), StickSize);
  constexpr float Handle = StickSize * HandleShare;
  Image& handle = Disc(plate.node(), "Handle", ColorRole::BorderStrong, Handle, 0.55f);
  handle.pointerTarget = false;
  Disc(handle.node(), "Image", ColorRole::Background, Handle - 12, PlateOpacity).pointerTarget = false;
  auto& stick = touched.node().Add<FixedJoystick>([&](FixedJoystick& made) { made.handle = handle.box(); });
  Image& knob = Disc(touched.node(), "Knob", ColorRole::Surface, KnobSize, 1);
  knob.pointerTarget = false;
  knob.node().Add<GroundOfBars>();
  Factory::Stretch(Factory::Icon(knob.node(), "Icon", glyph, KnobSize / 2, ColorRole::TextPrimary).box());
  RestFaintly(touched.node(), plate.node());
  touched.node().Get<FaintAtRest>()->atRest = knob.node();
  return stick;
}

// Whoever stands before a thing would tap on it, and run instead. Both are there again as soon as one moves.
bool LiesOnThing(const Node& button) {
  constexpr double Stands = 0.4;  // seconds
  return WordsInRoom::StandsFor() > Stands && WordsInRoom::IsUsableUnder(PixelArea(button, button.Get<Box>()->rect()));
}

}  // namespace

// They would lie on what one reads or works with. So they are there for whoever walks, and for a moment after that.
void PCPlayerUiManager::ShowForLegs() {
  constexpr double After = 3;  // seconds
  if (!movean || !runbtn) return;
  const Node& stick = movean->node();
  if (movean->Horizontal != 0 || movean->Vertical != 0 || (*TellsOfLegs)()) legsUntil_ = Clock::RealTime() + After;
  const bool walks = Clock::RealTime() < legsUntil_ && stick.active() && !(*PlayerMovement::Led)() &&
                     !(*StandsStill)() && !WordsInRoom::IsCloseWork() && !ScreenPieces::Waits(*stick.Get<Box>());
  for (const auto& button : {runbtn, jumpBtn})
    button->SetActive(walks && (button->Get<Button>()->held() || !LiesOnThing(*button)));
}

void PCPlayerUiManager::OnCreate() {
  auto* player = node().Above<PlayerNetworkSetup>();
  if (player && player->mine && !Instance.Get()) Instance = this;
}

void PCPlayerUiManager::OnStart() {
  if (Instance.Get() != this) return node().SetActive(false);
  if (DeviceManager::IsMobile()) BuildScreen();
}

void PCPlayerUiManager::BuildScreen() {
  Node& screen = node().AddChild("JoystickCanvas");
  // Hands are no larger before a tablet than before a phone: its height is not for larger sticks.
  screen.Add<Canvas>([](Canvas& canvas) { canvas.SetScaler({Canvas::Scaling::Expand, {1920, 1080}}); });
  screen.Add<PointerTester>();
  movean = AddStick(screen, "Move", WalkGlyph);
  rotationan = AddStick(screen, "Look", LookGlyph);
  // The left one moves aside where a narrow panel reaches down to it, and above a low card. Beside a wide one it would
  // cover the player's own avatar, so it hides.
  constexpr float Furthest = 480, Highest = 170;
  const auto place = [](Box& control, Vector2 corner, Vector2 middle, float aside, ScreenRank rank, float up = 0) {
    const Vector2 half = control.size() / 2;
    const auto* stick = control.node().Get<FixedJoystick>();
    ScreenPieces::Add(control, {.rank = rank,
                                .spots = {{.corner = corner, .inwards = middle - half, .aside = aside, .up = up}},
                                .isRound = stick && corner.x > 0,
                                .isHeld = [stick] { return stick && stick->isSelected; }});
  };
  place(*movean->node().Get<Box>(), {0, 0}, {Side, Bottom}, Furthest, ScreenRank::Stick, Highest);
  place(*rotationan->node().Get<Box>(), {1, 0}, {Side, Bottom}, 0, ScreenRank::Stick);
  // In an arc around the thumb, above the bars that open at the foot of a phone: nothing moves from under a finger. On
  // a tablet what is said reaches as far as the stick: there they stand above it, and words keep clear of them. On a
  // narrow phone words have no other place.
  const bool above = QueltPhoneSize::IsTablet();
  auto button = [&](std::string name, char32_t glyph, Vector2 at, void (PCPlayerUiManager::*press)()) -> Node& {
    Image& touched = Disc(screen, std::move(name), ColorRole::Background, ButtonSize, 0);
    place(touched.box(), {1, 0}, at, 160, above ? ScreenRank::Stick : ScreenRank::Keys, 480);
    AddRing(touched.node(), ButtonSize);
    Disc(touched.node(), "Ground", ColorRole::Background, ButtonSize, 0.4f).pointerTarget = false;
    Image& plate = Disc(touched.node(), "Plate", ColorRole::Background, ButtonSize - 6, PlateOpacity);
    plate.pointerTarget = false;
    AddIcon(touched.node(), glyph);
    touched.node().Add<Button>([&](Button& made) { made.tinted = false; }).clicked.Listen(this, press);
    RestFaintly(touched.node(), plate.node());
    return touched.node();
  };
  runbtn = button("Run", RunGlyph, above ? Vector2{158, 390} : Vector2{405, 422}, &PCPlayerUiManager::onClickRun);
  jumpBtn = button("Jump", JumpGlyph, above ? Vector2{300, 390} : Vector2{440, 290}, &PCPlayerUiManager::onClickJump);
  if (PlayerMovement* player = PlayerMovement::Instance()) {
    player->positionJoystick = movean;
    player->rotationJoystick = rotationan;
    if (player->mainCamera) player->mainCamera->node().Need<CameraOrbit>().joystick = rotationan;
  }
}

void PCPlayerUiManager::OnFrame() {
  ShowRunning();
  ShowForLegs();
  if (Quelt::Editing::EditTypingFocus::Active()) return;
  if (Keyboard::WentDown(Key::PadPlus)) setZoomValue(true);
  if (Keyboard::WentDown(Key::PadMinus)) setZoomValue(false);
}

// Looks chosen while one runs. It may end without a press, so it is looked up.
void PCPlayerUiManager::ShowRunning() {
  const PlayerMovement* player = PlayerMovement::Instance();
  if (!runbtn || !player || std::exchange(showsRunning_, player->isRunning) == player->isRunning) return;
  runbtn->Get<FaintAtRest>()->isOn = showsRunning_;
  runbtn->Child("Edge")->SetActive(!showsRunning_);
  auto& plate = *runbtn->Child("Plate")->Get<QueltThemedImage>();
  plate.SetRole(showsRunning_ ? ColorRole::TextPrimary : ColorRole::Background);
  const ColorRole icon = showsRunning_ ? ColorRole::TextOnAccent : ColorRole::TextPrimary;
  runbtn->Child("Icon")->Get<Label>()->SetColor(QueltThemes::Current()->Resolve(icon));
}

// ---- sticks and buttons

void PCPlayerUiManager::Show(bool look, bool move) {
  if (rotationan) rotationan->node().SetActive(look);
  if (movean) movean->node().SetActive(move);
  ShowForLegs();
}

void PCPlayerUiManager::enableAllAnalogs(bool show) {
  if (!show || DeviceManager::IsMobile()) Show(show, show);
}

void PCPlayerUiManager::enableRotationOnly() {
  if (DeviceManager::IsMobile()) Show(true, false);
}

void PCPlayerUiManager::hideAnalogs() {
  oldAnalogsState = movean && movean->node().active();
  enableAllAnalogs(false);
}

void PCPlayerUiManager::onClickRun() {
  if (PlayerMovement* player = PlayerMovement::Instance()) player->isRunning = !player->isRunning;
}

bool PCPlayerUiManager::IsUnderThumbs(const Rect& area) {
  const PCPlayerUiManager* screen = Instance.Get();
  if (!screen) return false;
  const auto lies = [&](const Node* control) {
    return control && control->shown() && Overlap(PixelArea(*control, control->Get<Box>()->rect()), area);
  };
  const FixedJoystick *move = screen->movean.Get(), *look = screen->rotationan.Get();
  return lies(move ? &move->node() : nullptr) || lies(look ? &look->node() : nullptr) || lies(screen->runbtn.Get()) ||
         lies(screen->jumpBtn.Get());
}

void PCPlayerUiManager::onClickJump() {
  if (PlayerMovement* player = PlayerMovement::Instance()) player->Jump();
}
