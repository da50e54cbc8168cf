#include "app/making/panels/CreatorMarkers.h"

#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/notices/RoomLabel.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/NameWithMore.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/people/pointing/QueltSight.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "base/Rects.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

// Where the chosen thing is on the screen, in pixels: names of others don't lie on it. Those within a large one may.
struct ChosenThing {
  Ref<RuntimeMadeObject> thing;
  Rect area;
  double nextLook = 0;

  static const ChosenThing& Now(const Camera& eye) {
    constexpr double Every = 0.2;  // seconds
    constexpr float Large = 0.3f;  // of the screen
    static PerRun<ChosenThing> now;
    if (Clock::RealTime() < now->nextLook) return *now;
    now = ChosenThing{.thing = Ref<RuntimeMadeObject>(QueltInspectorTabs::Selected()),
                      .nextLook = Clock::RealTime() + Every};
    const auto box = now->thing ? EditBounds::TryMeasureWorld(now->thing->node()) : std::nullopt;
    if (!box) return *now;
    const Rect area = QueltSight::OnScreen(eye, *box);
    const Vector2 screen = eye.Area().size();
    if (area.width < Large * screen.x && area.height < Large * screen.y) now->area = area;
    return *now;
  }
};

// Half a name can't be read. One that something hides in part is drawn before that, and one that lies half behind a bar
// or a panel isn't drawn at all, nor one behind a wall or a fence. Where an arrow or a handle would lie on it, it
// stands above that. Where names would meet, one sees that of the chosen thing, or the one at which somebody points, or
// else the nearest.
class WholeName final : public Component {
 public:
  void OnLateFrame() override {
    constexpr double Every = 0.2;  // seconds
    constexpr float Glide = 14;
    const Camera* eye = Camera::Main();
    if (!eye) return;
    ElementText& text = *node().Get<ElementText>();
    if (text.label->text() != words_) FitPlate(*text.label);
    if (Clock::RealTime() >= nextLook_) {
      nextLook_ = Clock::RealTime() + Every;
      FindPlace(*eye);
      if (auto* longer = node().Get<NameWithMore>()) longer->Show(isChosen_ || isPointedAt_);
      isSeen_ = std::ranges::any_of(std::array{-0.9f, -0.45f, 0.0f, 0.45f, 0.9f},
                                    [&](float x) { return Sees(*eye, At(x, 0)); });
      if (!DeviceManager::IsHeadset()) text.SetVisible(hasRoom_ && isSeen_ && IsClear(*eye));
      OverWorld::Set(node(), isSeen_);
    }
    if (lift_ != wanted_) {
      lift_ += (wanted_ - lift_) * std::min(Glide * Clock::RealDelta(), 1.0f);
      if (std::abs(wanted_ - lift_) < Still) lift_ = wanted_;
      node().SetLocalPosition(Up * lift_);
    }
    std::optional<Rect> area = isSeen_ && text.Visible() ? Area(*eye) : std::nullopt;
    if (area && lift_ != wanted_) area->y += (wanted_ - lift_) * Unit(*eye);
    // Who has made way for another one does so until they are clearly nearer: the two don't change places all the time.
    const float away = Distance(eye->node().position(), node().position()) + (hasRoom_ ? 0 : Sway);
    constexpr float First = 0, Second = 0.01f;  // metres: nothing is as near
    place_.Stand(area.value_or(Rect()), isChosen_ ? First : isPointedAt_ ? Second : away);
  }
  Ref<Image> plate;

 private:
  static constexpr float Still = 0.002f, Sway = 0.4f;  // metres
  static constexpr float Air = 0.25f;                  // around it, of its height

  void FitPlate(Label& words) {
    const float letters = words.format().size;
    words_ = words.text();
    const Vector2 size =
        words_.empty() ? Vector2{} : words.Preferred(words.box().width()) + Vector2{letters, 0.2f * letters};
    plate->box().SetSize(size);
    half_ = size / 2;
  }
  Vector3 At(float x, float y) const { return node().world().Point({x * half_.x, y * half_.y, 0}); }
  // Where it is on the screen, in pixels; none if a part of it is behind the camera.
  std::optional<Rect> Area(const Camera& eye) const {
    const Vector3 from = eye.ToScreen(At(-1, -1)), to = eye.ToScreen(At(1, 1));
    if (from.z <= 0 || to.z <= 0) return std::nullopt;
    return Rect{from.x, from.y, to.x - from.x, to.y - from.y};
  }
  bool IsClear(const Camera& eye) const {
    const Rect screen = eye.Area();
    const std::optional<Rect> name = Area(eye);
    return !name || (screen.Contains({name->x, name->y}) && screen.Contains({name->right(), name->top()}) &&
                     UI::ClearOfCards::ShowsRoom(ShareOf(*name, screen)));
  }
  static bool Sees(const Camera& eye, Vector3 place) {
    constexpr float Before = 0.05f;  // metres
    const Vector3 from = eye.node().position(), way = place - from;
    Physics::Hit hit;
    return !Physics::Cast({from, way}, hit, way.Length() - Before, {Physics::Filter::Usual, Physics::Filter::Pass});
  }
  // How many pixels it rises for one unit of its lift.
  float Unit(const Camera& eye) const {
    const Node& thing = *node().parent();
    return eye.ToScreen(thing.world().Point(Up)).y - eye.ToScreen(thing.position()).y;
  }

  void FindPlace(const Camera& eye) {
    constexpr float OverHandles = 0.3f;       // of the picture's height: farther up, it would name nothing
    static std::vector<Rect> handles, names;  // their room serves the next look
    handles = UI::WordsInRoom::Handles();
    names.clear();
    if (!DeviceManager::IsHeadset()) place_.AddTaken(names);
    const float unit = Unit(eye);  // none from above
    std::optional<Rect> name = Area(eye);
    wanted_ = 0;
    hasRoom_ = true;
    const ChosenThing& chosen = ChosenThing::Now(eye);
    isChosen_ = chosen.thing && node().IsBelow(chosen.thing->node());
    isPointedAt_ = name && IsPointedAt(eye, *name);
    if (!name) return;
    name->y -= unit * lift_;
    const float up = unit > 0 ? WayUp(*name, handles) : 0;
    if (up > 0 && up <= OverHandles * eye.Area().height) wanted_ = up / unit;
    const float air = Air * name->height;
    const Rect around{name->x - air, name->y + unit * wanted_ - air, name->width + 2 * air, name->height + 2 * air};
    const auto lies = [&](const Rect& one) { return Overlap(one, around); };
    hasRoom_ = std::ranges::none_of(names, lies) && (isChosen_ || chosen.area.width <= 0 || !lies(chosen.area));
  }
  // Or at what it names, which is below it.
  static bool IsPointedAt(const Camera& eye, const Rect& name) {
    constexpr float Below = 4;  // of its heights
    return UI::LettersInRoom::ArePointedAt(
        eye, {name.x, name.y - Below * name.height, name.width, (1 + Below) * name.height});
  }
  // In pixels, from where it would stand alone.
  static float WayUp(Rect name, std::span<const Rect> taken) {
    constexpr float Gap = 0.15f;  // of its height
    const float low = name.y;
    for (size_t tries = 0; tries < taken.size(); ++tries) {
      const auto lies = std::ranges::find_if(taken, [&](const Rect& one) { return Overlap(one, name); });
      if (lies == taken.end()) break;
      name.y = lies->top() + Gap * name.height;
    }
    return name.y - low;
  }

  double nextLook_ = 0;
  std::string words_;            // for which its plate is made
  Vector2 half_;                 // of its size
  float lift_ = 0, wanted_ = 0;  // metres, but for what the billboard shrinks
  bool hasRoom_ = true, isSeen_ = true, isChosen_ = false, isPointedAt_ = false;
  UI::RoomLabel place_{UI::RoomLabel::Rank::Mark};
};

}  // namespace

const Own<::Material>& CreatorMarkers::Material() {
  static PerRun<Own<::Material>> shared;
  if (!shared.Get()) {
    shared = ::Material::Of("QUELT/Editing/QueltSpawnMarker");
    shared.Get()->name = "QueltCreatorMarker";
  }
  return shared.Get();
}

namespace {

Renderer& Show(Node& node, const Own<Mesh>& mesh, Color colour) {
  return node.Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(mesh);
    made.SetMaterial(CreatorMarkers::Material());
    made.shadows = Shadows::Off;
    made.receivesShadows = false;
    CreatorMarkers::Tint(made, colour);
  });
}

}  // namespace

Node& CreatorMarkers::Part(Node& parent, const Own<Mesh>& shape, Vector3 at, Quaternion turn, Vector3 size,
                           Color colour) {
  Node& part = parent.AddChild(shape->name);
  part.SetLocalPose(at, turn, size);
  Show(part, shape, colour);
  return part;
}

void CreatorMarkers::Tint(Renderer& renderer, Color colour) {
  Overrides values;
  values.Set("_BaseColor", colour);
  renderer.SetOverrides(values);
}

void CreatorMarkers::TintAll(Node& root, Color colour) {
  for (Renderer* renderer : root.AllBelow<Renderer>()) Tint(*renderer, colour);
}

ElementText& CreatorMarkers::Label(Node& parent, std::string_view words, Vector3 at, float size) {
  Node& holder = parent.AddChild("Label");
  holder.SetLocalPosition(at);
  holder.Add<CreatorBillboard>();
  ElementText& text = ElementText::Build(holder);
  text.isSign = false;
  text.SetText(words);
  text.SetSize(size);
  text.SetColor({1, 1, 1, 1});
  text.label->SetTags(false).SetWrap(false);
  return text;
}

ElementText& CreatorMarkers::Name(Node& parent, std::string_view words, Vector3 at, float size) {
  ElementText& name = Label(parent, words, at, size);
  auto& billboard = *name.node().Above<CreatorBillboard>();
  billboard.letters = size / 10;  // metres
  billboard.ofMakers = true;
  billboard.fullFrom = 3.8f * size;
  name.node().Add<UI::QueltPaper>();
  name.SetColor(UI::QueltPaper::At(name.node(), UI::ColorRole::TextPrimary));
  Image& plate =
      UI::QueltUIFactory::Panel(name.node(), "Plate", UI::ColorRole::SurfaceRaised, name.label->format().size / 2);
  plate.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({});
  plate.pointerTarget = false;
  plate.node().Add<EditExcludeFromBounds>();
  plate.node().SetIndex(0);  // behind the words
  name.node().Add<WholeName>([&](WholeName& whole) { whole.plate = plate; });
  name.node().Get<Canvas>()->SetOrder(1);  // bars that one sees through lie behind it too
  return name;
}

Node& CreatorMarkers::Ring(Node& parent, float radius, float width, Color colour, int segments) {
  Node& ring = parent.AddChild("Ring");
  auto mesh = Make<Mesh>("Ring");
  std::vector<uint32_t> triangles;
  for (int i = 0; i <= segments; ++i) {
    const float angle = static_cast<float>(i) * 2 * Pi / static_cast<float>(segments);
    for (float reach : {radius - width / 2, radius + width / 2})
      mesh->positions.push_back({reach * std::sin(angle), 0, reach * std::cos(angle)});
    const auto first = static_cast<uint32_t>(2 * i);
    if (i < segments) triangles.insert(triangles.end(), {first, first + 1, first + 2, first + 2, first + 1, first + 3});
  }
  mesh->SetTriangles(std::move(triangles));
  mesh->ComputeNormals();
  mesh->Changed();
  Show(ring, mesh, colour);
  return ring;
}

LineRenderer& CreatorMarkers::Line(Node& parent, Color colour, float width) {
  return parent.AddChild("Line").Add<LineRenderer>([&](LineRenderer& line) {
    line.SetMaterial(Material());
    line.receivesShadows = false;
    line.SetLook({.startWidth = width, .endWidth = width, .corners = 4, .caps = 4});
    Tint(line, colour);
  });
}

Color CreatorMarkers::Theme(UI::ColorRole role, Color fallback) { return CreatorUI::C(role, fallback); }

}  // namespace Quelt::Creator
