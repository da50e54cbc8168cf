#include "app/room/map/QueltMiniMap.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/AwayInTalk.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/QuietPlate.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/BarWord.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/map/MapBlip.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr float High = 40;  // metres above oneself that the camera hangs
constexpr Vector2 Letter{22, 17};

void Middle(Box& box, float size, Vector2 at = {}) {
  box.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition(at).SetSize({size, size});
}

Image& Disc(Node& parent, std::string name, ColorRole role, float size, float opacity = 1) {
  Image& disc = Factory::Panel(parent, std::move(name), role, 0);
  disc.SetSprite(QueltSprites::Circle(Numbers::RoundToInt(size)));
  disc.pointerTarget = false;
  disc.node().Get<QueltThemedImage>()->opacity = opacity;
  Middle(disc.box(), size);
  return disc;
}

// Of the bar below the disc: under fingers, its buttons share all the width that the disc has.
Vector2 BarSize(bool onlyFold) {
  const bool wide = DeviceManager::IsMobile();
  return {(wide ? QueltMiniMap::Diameter : 112) / (onlyFold ? 3.0f : 1.0f), wide ? 60.0f : 34.0f};
}

// Of all of it. Under fingers, what is folded takes no more room than its button, and the open one has its buttons now
// and then.
Vector2 SizeOf(bool open, bool buttons = true) {
  constexpr float Beside = 4, Diameter = QueltMiniMap::Diameter;
  if (!DeviceManager::IsMobile()) return {Diameter, open ? QueltMiniMap::Height : QueltMiniMap::FoldedHeight};
  return open ? Vector2{Diameter, Diameter + (buttons ? Beside + BarSize(false).y : 0)} : BarSize(true);
}

}  // namespace

// ---- what it is made of

QueltMiniMap& QueltMiniMap::Build(Node& screen) {
  Box& root = Factory::Rect(screen, "Map");
  root.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize(SizeOf(true));
  constexpr float MoreForLetter = 10;  // it is larger on phones and tablets
  QueltSharedHud::PutInCorner(root, BelowBar + (DeviceManager::IsMobile() ? MoreForLetter : 0));
  root.node().SetLocalScale(One * QueltUiScale::PhoneMap());
  ScreenPieces::Add(root, {.rank = ScreenRank::Bar});
  root.node().Add<AwayInTalk>();
  return screen.Add<QueltMiniMap>([&](QueltMiniMap& map) {
    map.root_ = root;
    map.BuildDisc();
    map.BuildMarks();
    map.BuildControls();
  });
}

void QueltMiniMap::BuildDisc() {
  const auto top = [](Box& box) { box.SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({}); };
  Image& ground = Disc(*root_, "background", ColorRole::SurfaceSunken, Diameter);
  top(ground.box());
  ground.node().Add<ShapeMask>();
  disc_ = ground.box();
  if (DeviceManager::IsMobile()) {
    ground.pointerTarget = true;
    ground.node()
        .Add<::Button>([](::Button& made) { made.tinted = false; })
        .clicked.Listen(this, &QueltMiniMap::OfferButtons);
  }
  Box& view = Factory::Rect(ground, "RenderTexture");
  Factory::Stretch(view);
  picture_ = view.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  picture_->SetEnabled(false);
  FaintFrame::AddPicture(ground);
  Box& marks = Factory::Rect(*root_, "MapChrome");
  top(marks.SetSize({Diameter, Diameter}));
  marks_ = marks;
}

void QueltMiniMap::BuildMarks() {
  constexpr char32_t ArrowGlyph = 0xE5C7;
  Image& north = Factory::Panel(*marks_, "North", ColorRole::Background, 9);
  north.pointerTarget = false;
  north.box().SetAnchors({0.5f, 1}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 2}).SetSize(Letter);  // on the rim
  Label& letter = Factory::Text(north, "Letter", TextRole::Caption, "map.north", "", Align::MiddleCenter);
  letter.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  letter.pointerTarget = false;
  Factory::Stretch(letter.box());

  Box& you = Factory::Rect(*marks_, "You");
  Middle(you, 34);
  you_ = you;
  Disc(you, "Halo", ColorRole::TextPrimary, 24, 0.3f);
  Label& arrow = Factory::Icon(you, "Arrow", ArrowGlyph, 30, ColorRole::TextPrimary);
  arrow.pointerTarget = false;
  arrow.node().SetLocalRotation(Quaternion::Euler({0, 0, 180}));  // its glyph points down
  Middle(arrow.box(), 34, {0, 11});
  Disc(you, "Edge", ColorRole::Background, 13);
  Disc(you, "Dot", ColorRole::TextPrimary, 10);
}

void QueltMiniMap::BuildControls() {
  const bool mobile = DeviceManager::IsMobile();
  const float asBars = QueltUiScale::PhoneBars() / QueltUiScale::PhoneMap();
  Image& bar = Factory::Panel(*root_, "MapControls", ColorRole::Surface, mobile ? std::round(16 * asBars) : 10);
  QuietPlate::Make(bar);
  FaintFrame::Add(bar);
  controls_ = bar.node().Add<Group>();
  bar.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({}).SetSize(BarSize(false));
  Factory::Row(bar, 2, {}, Align::MiddleCenter);
  const auto button = [&](const char* name, char32_t glyph, const char* tip, void (QueltMiniMap::*press)()) {
    QueltButton& made = Factory::IconButton(bar, name, glyph, tip, ControlSize::Small);
    Factory::Size(made, mobile ? BarSize(true).x - 2 : 32, BarSize(true).y - 4);
    made.icon->SetSize(mobile ? 26 : 17);
    made.clicked.Listen(this, press);
    return &made;
  };
  button("ZoomIn", 0xE145, "map.zoomIn", &QueltMiniMap::ZoomIn);
  button("ZoomOut", 0xE15B, "map.zoomOut", &QueltMiniMap::ZoomOut);
  fold_ = button("Fold", 0xE8F5, "map.hide", &QueltMiniMap::Fold);
  if (!mobile) return;
  BarWord::AddToRail(*fold_, "map.word");
  Factory::Size(*fold_, -1, BarSize(true).y - 4);
  fold_->label->SetSize(fold_->label->format().size * asBars);  // as large as theirs
  SayMap(false);
}

// ---- what one does with it

void QueltMiniMap::SetSize(float metres) {
  size_ = std::clamp(metres, Closest, Furthest);
  next_ = 0;
}

void QueltMiniMap::Fold() {
  open_ = !open_ || aside_;
  aside_ = false;
  OfferButtons();
  ShowDisc();
}

// Alone, its sign has a word, as those of the bars do.
void QueltMiniMap::SayMap(bool alone) {
  if (!fold_->label) return;
  fold_->label->node().SetActive(alone);
  fold_->icon->box().Fill(0, alone ? BarWord::High : 0, 0, 0);
}

void QueltMiniMap::OfferButtons() {
  constexpr double Offered = 5;  // seconds
  buttonsUntil_ = Clock::RealTime() + Offered;
}

void QueltMiniMap::ShowDisc() {
  const bool shown = open_ && !aside_, mobile = DeviceManager::IsMobile();
  root_->SetSize(SizeOf(open_));
  for (const char* part : {"background", "MapChrome"}) root_->node().Child(part)->SetActive(shown);
  for (const char* part : {"ZoomIn", "ZoomOut"}) root_->node().Child("MapControls")->Child(part)->SetActive(shown);
  // Without the disc, its button would hang alone in the view.
  const Vector2 end{!shown && mobile ? 1 : 0.5f, aside_ ? 1.0f : 0.0f};
  controls_->node().Get<Box>()->SetAnchors(end).SetPivot(end).SetAnchoredPosition({}).SetSize(BarSize(!shown));
  SayMap(!shown);
  fold_->icon->SetText(shown ? "\uE8F5" : "\uE55B");
  fold_->node().Need<QueltTooltipTarget>().SetKey(shown ? "map.hide" : "map.show");
}

// On phones it takes a third of the height. There it also makes way for small signs, and while one listens: one looks
// at who speaks, and at what they speak of.
bool QueltMiniMap::IsInTheWay(const Rect& area) {
  constexpr double Reads = 0.4, ComesBack = 2;  // seconds
  if (!QueltPhoneSize::IsPhone()) return false;
  const double now = Clock::RealTime();
  const bool isTold = ScreenPlaces::Talking(), hides = isTold || WordsInRoom::AreCutBy(area, true),
             passes = hides && WordsInRoom::StandsFor() < Reads;  // as one looks around
  if (hides == hides_ || passes) changesAt_ = now + (hides_ ? ComesBack : Reads);
  if (isTold || now >= changesAt_) hides_ = hides;
  return hides_;
}

// It would hide half a board. Its place stays its own: nothing else moves when one turns.
void QueltMiniMap::KeepOffWords() {
  const Rect now = PixelArea(root_->node(), root_->rect());
  const Vector2 size = SizeOf(true) * (now.height / root_->height());  // also while it is folded
  const Rect area{now.right() - size.x, now.top() - size.y, size.x, size.y};
  behind_.HaveChanged(area);
  const bool aside = IsInTheWay(area) || behind_.AreRead();
  if (std::exchange(makesWay_, aside) == aside) return;  // somebody may have opened it all the same
  if (std::exchange(aside_, aside) != aside) ShowDisc();
}

// ---- what it shows

// While one edits the space there is a larger map, and panels take the place of this one.
bool QueltMiniMap::Seen() const {
  return QueltSharedHud::IsShown() && !EditMode::IsOn() && !QueltOnePanel::AnyOpen() && !DeviceManager::IsHeadset() &&
         !WordsInRoom::IsCloseWork();
}

// With a pointer, its buttons come when that is on the map, under fingers with a tap on it; a folded one needs its
// button to be found again.
void QueltMiniMap::ShowControls() {
  behindControls_.HaveChanged(PixelArea(controls_->node(), controls_->node().Get<Box>()->rect()));
  const bool mobile = DeviceManager::IsMobile(),
             alone = !open_ || (aside_ && !behindControls_.AreRead()),  // else it would hide what the map made way for
      shown = alone || (mobile ? Clock::RealTime() < buttonsUntil_ : QueltScreen::PointerOver(root_.Get()));
  const float step = Clock::RealDelta() / std::max(QueltMotion::Fast(), 0.01f), goal = shown ? 1 : 0,
              now = controls_->alpha();
  if (now != goal) controls_->SetAlpha(now + std::clamp(goal - now, -step, step));
  if (!mobile) return;
  controls_->SetBlocksHits(shown);
  if (open_) root_->SetSize(SizeOf(true, shown || controls_->alpha() > 0));
}

void QueltMiniMap::OnLateFrame() {
  const PlayerNetworkSetup* person = PlayerNetworkSetup::Instance.Get();
  const bool seen = person && Seen();
  if (root_->node().active() != seen) root_->node().SetActive(seen);
  if (seen) KeepOffWords();
  if (seen) ShowControls();
  if (!seen || !open_ || aside_ || Clock::RealTime() < next_) return;
  next_ = Clock::RealTime() + Every;
  const Canvas* canvas = Canvas::Of(node());
  Take(person->node(), std::max(Numbers::RoundToInt(Diameter * root_->node().localScale().x * canvas->Scale()), 32));
  const float heading =
      person->model() ? person->model()->rotation().ToEuler().y : person->node().rotation().ToEuler().y;
  you_->node().SetLocalRotation(Quaternion::Euler({0, 0, -heading}));
  PlaceMarks();
}

Own<RenderTarget> QueltMiniMap::TakenFor(int pixels) {
  const PlayerNetworkSetup* person = PlayerNetworkSetup::Instance.Get();
  if (!person) return {};
  if (Clock::RealTime() >= next_) {
    next_ = Clock::RealTime() + Every;
    Take(person->node(), pixels);
  }
  return taken_;
}

void QueltMiniMap::Take(const Node& person, int pixels) {
  if (!above_) {
    above_ = node().AddChild("MapEye").Add<Camera>([](Camera& camera) {
      camera.SetEnabled(false);  // it draws when it is told to
      camera.clear = Camera::Clear::Color;
      camera.flat = true;
      camera.near = High - CutAbove;
      camera.far = High + SeeBelow;
      camera.drawsShadows = camera.drawsFog = camera.drawsReflections = false;
      camera.layers = ~Layers::Mask({"UI", "NotInMap", "LocalAvatarHead", "LocalAvatarBody", "Player"});
    });
  }
  if (!taken_ || taken_->width() != pixels) {
    taken_ = Make<RenderTarget>(pixels, pixels, TargetOptions{.samples = 4});
    above_->SetTarget(taken_);
    picture_->SetSprite(Make<Sprite>(taken_));
    picture_->SetEnabled(true);
    disc_->node().Get<ShapeMask>()->SetShowsGraphic(false);  // the dark ground would be a thin edge at one side
    seen_ = 0;
  }
  above_->background = QueltThemes::Current()->palette.surfaceSunken;
  above_->size = size_;
  above_->node().SetPosition(person.position() + Up * High);
  above_->node().SetRotation(Quaternion::Euler({90, 0, 0}));
  // Without a window, its picture is only drawn if somebody looks: a camera that is on sees to that.
  if (const bool draws = Frames::DrawsScreen(); above_->enabled() == draws) above_->SetEnabled(!draws);
  if (above_->enabled()) return;
  if (const uint64_t now = above_->Signature(); std::exchange(seen_, now) == now) return;
  above_->Render();
  Device::NoteChange();
}

Node& QueltMiniMap::AddMark(const MapBlip& blip) {
  const float size = Diameter * blip.sizeOnMap;
  Image& edge = Disc(*marks_, "Blip", ColorRole::Background, size + 4);
  Image& dot = Disc(edge, "Dot", ColorRole::None, size);
  dot.node().Get<QueltThemedImage>()->SetEnabled(false);
  dot.SetColor(blip.color);
  if (blip.addFace) blip.addFace(dot.node(), size);
  for (const Node* face : dot.node().children()) Middle(*face->Get<Box>(), size);
  edge.node().SetIndex(0);
  return edge.node();
}

namespace {
struct Placed {
  Node* mark;
  Vector2 at;
  float radius, scale = 1;
};

// Those who stand close together get smaller, and make room for each other, for oneself and for the letter on the rim.
void SpreadOut(std::span<Placed> marks) {
  constexpr float Smallest = 0.75f, Oneself = 7;
  constexpr int Rounds = 8;
  constexpr Vector2 North{0, QueltMiniMap::Diameter / 2 + 2};
  for (Placed& one : marks) {
    for (const Placed& other : marks) {
      if (&one == &other) continue;
      const float apart = (one.at - other.at).Length() / (one.radius + other.radius);
      one.scale = std::clamp(apart, Smallest, one.scale);
    }
  }
  const auto missing = [](Vector2 way, float apart) {  // of the way from one to the other
    const float length = way.Length();
    if (length >= apart) return Vector2();
    return length > 0.01f ? way * (apart / length - 1) : Vector2{apart, 0};
  };
  for (Placed& one : marks) one.radius *= one.scale;
  for (int round = 0; round < Rounds; ++round) {
    for (size_t i = 0; i < marks.size(); ++i) {
      Placed& one = marks[i];
      for (Placed& other : marks.first(i)) {
        const Vector2 half = missing(one.at - other.at, one.radius + other.radius) / 2;
        one.at += half;
        other.at -= half;
      }
      one.at += missing(one.at, one.radius + Oneself);
      one.at += missing(one.at - North, one.radius + Letter.x / 2);
      const float farthest = QueltMiniMap::Diameter / 2 - one.radius;
      if (one.at.Length() > farthest) one.at = one.at * (farthest / one.at.Length());
    }
  }
}
}  // namespace

void QueltMiniMap::PlaceMarks() {
  static std::vector<Placed> placed;  // its room serves the next look
  placed.clear();
  const Vector3 middle = above_->node().position();
  for (MapBlip* blip : MapBlip::Live()) {
    const Vector3 way = blip->node().position() - middle;
    const Vector2 at = Vector2{way.x, way.z} * (Diameter / 2 / size_);
    const bool isSeen =
        at.Length() <= Diameter * (1 - blip->sizeOnMap) / 2 && Presence::Of(blip->node()) == Presence::Here;
    Ref<Node>& mark = *blip->mark;
    if (isSeen && !mark) mark = AddMark(*blip);
    if (!mark) continue;
    if (mark->active() != isSeen) mark->SetActive(isSeen);
    if (isSeen) placed.push_back({.mark = mark.Get(), .at = at, .radius = mark->Get<Box>()->width() / 2});
  }
  SpreadOut(placed);
  for (const Placed& one : placed) {
    one.mark->Get<Box>()->SetAnchoredPosition(one.at);
    if (one.mark->localScale().x != one.scale) one.mark->SetLocalScale(One * one.scale);
  }
}

void QueltMiniMap::OnDestroy() { taken_ = nullptr; }
