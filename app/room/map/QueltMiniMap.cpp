#include "app/room/map/QueltMiniMap.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/OverRoom.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/BarWord.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/players/QueltPlayerReveal.h"
#include "app/people/pointing/Presence.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/map/MapBlip.h"
#include "content/spaces/ObjectsInMesh.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr float High = 40;  // metres above oneself that the camera hangs
constexpr Vector2 Letter{22, 17};
constexpr float NorthInside = 11;  // the middle of the letter, from the rim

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

// How much larger than the map its buttons are drawn: as large as those of the rail.
float ButtonGrowth() { return QueltUiScale::PhoneBars() / QueltUiScale::PhoneMap(); }

// Of all of it. Under fingers its button has the corner, and the disc opens beside that.
Vector2 SizeOf(bool open) {
  constexpr float Beside = 8, Diameter = QueltMiniMap::Diameter;
  const Vector2 button = Vector2{QueltSharedHud::RailWidth(), QueltMiniMap::FoldedHeight} * ButtonGrowth();
  if (!open) return button;
  return DeviceManager::IsMobile() ? Vector2{Diameter + Beside + button.x, Diameter}
                                   : Vector2{Diameter, QueltMiniMap::Height};
}

}  // namespace

// ---- what it is made of

QueltMiniMap& QueltMiniMap::Build(Node& screen) {
  Box& root = Factory::Rect(screen, "Map");
  root.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize(SizeOf(true));
  QueltSharedHud::PutInCorner(root, BelowBar);
  root.node().SetLocalScale(One * QueltUiScale::PhoneMap());
  root.node().Add<QueltPaper>();
  OverRoom::Add(root, OverRoom::Bar);
  return screen.Add<QueltMiniMap>([&](QueltMiniMap& map) {
    map.root_ = root;
    map.aside_ = QueltPhoneSize::IsPhone();  // there it would take a third of the height
    map.BuildDisc();
    map.BuildMarks();
    map.BuildControls();
  });
}

// The ground is pale, whatever the room looks like, and has a rim: one finds it at once on leaves or posters.
void QueltMiniMap::BuildDisc() {
  constexpr float Rim = 2, Paleness = 0.3f;
  const float side = DeviceManager::IsMobile() ? 0 : 0.5f;  // where it stands in all of it
  const auto place = [&](Box& box, float rim = 0) {
    box.SetAnchors({side, 1}).SetPivot({side, 1}).SetAnchoredPosition({side == 0 ? -rim : 0, rim});
  };
  place(Disc(*root_, "MapRim", ColorRole::SurfaceRaised, Diameter + 2 * Rim).box(), Rim);
  Image& ground = Disc(*root_, "background", ColorRole::SurfaceRaised, Diameter);
  place(ground.box());
  ground.node().Add<ShapeMask>();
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
  Disc(ground, "Image-shade", ColorRole::SurfaceRaised, Diameter, Paleness);
  Box& marks = Factory::Rect(*root_, "MapChrome");
  place(marks.SetSize({Diameter, Diameter}));
  marks_ = marks;
}

void QueltMiniMap::BuildMarks() {
  Image& north = Factory::Panel(*marks_, "North", ColorRole::Background, 9);
  north.pointerTarget = false;
  north.box().SetAnchors({0.5f, 1}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, -NorthInside}).SetSize(Letter);
  Label& letter = Factory::Text(north, "Letter", TextRole::Caption, "map.north", "", Align::MiddleCenter);
  letter.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  letter.pointerTarget = false;
  Factory::Stretch(letter.box());

  Box& you = Factory::Rect(*marks_, "You");
  Middle(you, 34);
  you_ = you;
  Disc(you, "Halo", ColorRole::Accent, 44, 0.2f);
  // A disc with a tip ahead: the glyph is a triangle with a right angle, whose sides touch the disc.
  const auto drop = [&](std::string name, std::string tipName, ColorRole role, float radius) {
    constexpr float Half = 5 / 24.0f, Below = 2 / 24.0f;  // of the glyph's size: half its width, and its foot
    const float foot = radius * std::sqrt(0.5f), size = foot / Half;
    Disc(you, std::move(name), role, 2 * radius);
    Image& tip =
        QueltIconSprites::Make(you, std::move(tipName), "arrow_drop_up", size, QueltPaper::At(you.node(), role));
    Middle(tip.box(), size, {0, foot + Below * size});
  };
  drop("Edge", "ArrowEdge", ColorRole::SurfaceRaised, 13);
  drop("Dot", "Arrow", ColorRole::Accent, 10);
}

void QueltMiniMap::BuildControls() {
  const bool mobile = DeviceManager::IsMobile();
  Image& bar = Factory::Panel(*root_, "MapControls", ColorRole::Background, mobile ? 16 : 10);
  bar.node().Add<QueltPaper>().slate = true;
  bar.node().SetLocalScale(One * ButtonGrowth());
  FaintFrame::Add(bar);
  controls_ = bar.node().Add<Group>();
  const auto button = [&](const char* name, char32_t glyph, const char* tip, void (QueltMiniMap::*press)()) {
    QueltButton& made = Factory::IconButton(bar, name, glyph, tip, ControlSize::Small);
    Factory::Size(made, mobile ? -1 : 32, mobile ? 40 : 30);
    made.icon->SetSize(mobile ? 22 : 17);
    made.clicked.Listen(this, press);
    return &made;
  };
  button("ZoomIn", 0xE145, "map.zoomIn", &QueltMiniMap::ZoomIn);
  button("ZoomOut", 0xE15B, "map.zoomOut", &QueltMiniMap::ZoomOut);
  fold_ = button("Fold", 0xE8F5, "map.hide", &QueltMiniMap::Fold);
  BarWord::AddToRail(*fold_, "map.word");
  if (mobile) {  // the others come and go below it
    fold_->node().SetIndex(0);
    Factory::Column(bar, 0, {3, 3, 6, 6}, Align::UpperCenter);
    bar.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  } else {
    Factory::Row(bar, 2, {}, Align::MiddleCenter);
  }
  ShowDisc();
}

// ---- what one does with it

void QueltMiniMap::SetSize(float metres) {
  size_ = std::clamp(metres, Closest, Furthest);
  next_ = 0;
}

void QueltMiniMap::Fold() {
  open_ = !open_ || aside_;
  aside_ = false;
  openedAt_ = QueltPhoneSize::IsPhone() && open_ ? Clock::RealTime() : 0;
  ShowDisc();
}

void QueltMiniMap::OfferButtons() {
  constexpr double Offered = 5;  // seconds
  buttonsUntil_ = Clock::RealTime() + Offered;
}

// Its button looks like those of the rail, and has the corner: under fingers always, else while it is alone.
void QueltMiniMap::ShowDisc() {
  const bool shown = open_ && !aside_, mobile = DeviceManager::IsMobile(), inCorner = mobile || !shown;
  root_->SetSize(SizeOf(QueltPhoneSize::IsPhone() ? shown : open_));
  for (const char* part : {"MapRim", "background", "MapChrome"}) root_->node().Child(part)->SetActive(shown);
  for (const char* part : {"ZoomIn", "ZoomOut"}) controls_->node().Child(part)->SetActive(shown && !mobile);
  const Vector2 end = inCorner ? Vector2{1, 1} : Vector2{0.5f, 0};
  const float width = QueltSharedHud::RailWidth();
  controls_->node().Get<Box>()->SetAnchors(end).SetPivot(end).SetAnchoredPosition({}).SetSize(
      inCorner ? Vector2{width, FoldedHeight} : Vector2{112, 34});
  if (!mobile) {
    fold_->label->node().SetActive(inCorner);
    fold_->icon->SetSize(inCorner ? 22 : 17).box().Fill(0, inCorner ? BarWord::High : 0, 0, 0);
    Factory::Size(*fold_, inCorner ? width - 4 : 32, inCorner ? FoldedHeight - 4 : 30);
  }
  fold_->icon->SetText(shown ? "\uE8F5" : "\uE55B");
  LocalizedText::Say(fold_->label.Get(), shown ? "map.hide.word" : "map.word");  // both say what a press does
  fold_->node().Need<QueltTooltipTarget>().SetKey(shown ? "map.hide" : "map.show");
}

// On phones it takes a third of the height. There it also makes way for small signs, for what one can use, and while
// one listens: one looks at who speaks, and at what they speak of.
bool QueltMiniMap::IsInTheWay(const Rect& area) {
  constexpr double Reads = 0.4, ComesBack = 2;  // seconds
  if (!QueltPhoneSize::IsPhone()) return false;
  const double now = Clock::RealTime();
  const bool isTold = ScreenPlaces::Talking(),
             hides = isTold || WordsInRoom::AreCutBy(area, true) || WordsInRoom::IsUsableUnder(area),
             passes = hides && WordsInRoom::StandsFor() < Reads;  // as one looks around
  if (hides == hides_ || passes) changesAt_ = now + (hides_ ? ComesBack : Reads);
  if (isTold || now >= changesAt_) hides_ = hides;
  return hides_;
}

// It would hide half a board. Its place stays its own: nothing else moves when one turns. On phones it only comes with
// a tap. Who wants it there all the same has it until they have gone on, and stand before something again.
void QueltMiniMap::KeepOffWords() {
  constexpr double Settles = 0.5;  // seconds, in which the view may still sway
  if (openedAt_ > 0 && WordsInRoom::StandsFor() < Clock::RealTime() - openedAt_ - Settles) {
    openedAt_ = 0;
    hides_ = makesWay_ = false;
    behind_ = {};
  }
  const Rect now = PixelArea(root_->node(), root_->rect());
  const float unit = now.height / root_->height(), disc = Diameter * unit;
  const Rect area{now.right() - SizeOf(true).x * unit, now.top() - disc, disc, disc};  // also while it is folded
  behind_.HaveChanged(area);
  const bool aside = IsInTheWay(area) || behind_.AreRead();
  if (std::exchange(makesWay_, aside) == aside) return;  // somebody may have opened it all the same
  if (!aside && QueltPhoneSize::IsPhone()) return;
  if (std::exchange(aside_, aside) != aside) ShowDisc();
}

// ---- what it shows

// While one edits the space there is a larger map, and panels take the place of this one.
bool QueltMiniMap::Seen() const {
  return QueltSharedHud::IsShown() && !EditMode::IsOn() && !QueltOnePanel::AnyOpen() && !DeviceManager::IsHeadset() &&
         !WordsInRoom::IsCloseWork();
}

// With a pointer, its buttons come when that is on the map, under fingers those to zoom with a tap on it.
void QueltMiniMap::ShowControls() {
  const bool isShown = open_ && !aside_;
  if (DeviceManager::IsMobile()) {
    const bool offered = isShown && Clock::RealTime() < buttonsUntil_;
    for (const char* zoom : {"ZoomIn", "ZoomOut"}) {
      if (Node& button = *controls_->node().Child(zoom); button.active() != offered) button.SetActive(offered);
    }
    return;
  }
  const float step = Clock::RealDelta() / std::max(QueltMotion::Fast(), 0.01f),
              goal = !isShown || QueltScreen::PointerOver(root_.Get()) ? 1 : 0, now = controls_->alpha();
  if (now != goal) controls_->SetAlpha(now + std::clamp(goal - now, -step, step));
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

namespace {
struct Furniture {
  uint32_t object;
  Bounds bounds;  // in all meshes of the space
};

// Floors, paths, water and rugs, land with its hills, and what is as long as a wall.
bool IsOnMap(const Bounds& thing, bool isFurniture) {
  constexpr float Flat = 0.15f, Wall = 2.5f, Land = 12;  // metres
  constexpr float Low = 0.15f;                           // of its width: a pond has a rim
  const Vector3 size = thing.size();
  return size.y < std::max(Flat, Low * std::min(size.x, size.z)) ||
         std::max(size.x, size.z) > (isFurniture ? Land : Wall);
}
}  // namespace

// Chairs and books would be specks there.
void QueltMiniMap::LeaveOutThings() {
  constexpr double LookEvery = 1;  // seconds
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + LookEvery;
  leftOut_->view = above_.Get();
  leftOut_->seen = 0;
  leftOut_->Clear();
  static std::vector<Renderer*> all;  // their room serves the next look
  static std::vector<Furniture> furniture;
  all.assign(Renderer::All().begin(), Renderer::All().end());
  furniture.clear();
  std::ranges::sort(all, std::less<>());  // as the glass keeps them
  const auto whole = [&](uint32_t object) -> Bounds& {
    auto at = std::ranges::lower_bound(furniture, object, {}, &Furniture::object);
    if (at == furniture.end() || at->object != object) at = furniture.insert(at, {object, {}});
    return at->bounds;
  };
  for (const Renderer* one : all) {
    const auto* objects = one->node().Get<ObjectsInMesh>();
    if (!objects) continue;
    for (const ObjectsInMesh::One& part : objects->all) whole(part.object).Add(part.bounds);
  }
  for (Renderer* one : all) {
    if (const auto* objects = one->node().Get<ObjectsInMesh>()) {
      for (const ObjectsInMesh::One& part : objects->all) {
        if (!IsOnMap(whole(part.object), true)) leftOut_->Add(*one, part.triangles);
      }
    } else if (!IsOnMap(one->WorldBounds(), false)) {
      leftOut_->Add(*one);
    }
  }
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
    seen_ = 0;
  }
  constexpr float Shade = 0.2f;  // where nothing is, so that floors stand out
  above_->background =
      Lerp(QueltPaper::At(*root_, ColorRole::Background), QueltPaper::At(*root_, ColorRole::TextPrimary), Shade);
  LeaveOutThings();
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
  constexpr Vector2 North{0, QueltMiniMap::Diameter / 2 - NorthInside};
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
    const auto* person = blip->node().Get<QueltPlayerReveal>();
    const bool isSeen = at.Length() <= Diameter * (1 - blip->sizeOnMap) / 2 && !(person && person->Away()) &&
                        Presence::Of(blip->node()) == Presence::Here;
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
