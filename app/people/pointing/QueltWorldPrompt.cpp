#include "app/people/pointing/QueltWorldPrompt.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/LettersInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/avatars/TopOfHead.h"
#include "app/people/moving/QueltTouchFingers.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/StaysForPointer.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {
constexpr Vector2 Card{360, 96};
constexpr float PillHeight = 84, BriefHeight = 60;
constexpr Padding AroundWords{18, 26, 8, 8}, AroundIcon{14, 14, 12, 12};
constexpr PlateTail::Form Tail{.foot = 20, .length = PillHeight, .corner = 32, .longest = 1.5f * PillHeight},
    BriefTail{.foot = 16, .length = PillHeight, .corner = 21, .longest = PillHeight};
constexpr float Letters = 30;
constexpr int CanvasOrder = 600;
constexpr float FadeSeconds = 0.15f;
constexpr float Lowest = 0.2f, Highest = 0.97f;  // shares of the screen's height: what it belongs to may be beyond them
constexpr float FarthestAside = 2.2f;            // of its width, out from under cards of the screen
constexpr int AsideDown = 8, AsideUp = 12;       // in halves of its height: two people may be speaking below it

// Where a prompt hangs in the room, it may be seen far from its thing, and would seem to be about another one: it comes
// right beside what one sees of it.
class BesideThing final : public Component {
 public:
  void Begin() { way_.reset(); }

  // Some corners of what is drawn tell its outline: its bounds are far wider than a disc that one sees from the edge.
  void Look(Node* thing, const Bounds& bounds) {
    constexpr size_t Most = 40;  // of each part
    FindNeighbours(thing, bounds);
    outline_.clear();
    hasLimbs_ = false;
    all_ = Ref<Node>(thing);
    if (!thing) return;
    for (const Renderer* part : QueltParts::Renderers(thing)) {
      const Mesh* mesh = part->ActiveAndEnabled() ? part->mesh().Get() : nullptr;
      if (!mesh) continue;
      hasLimbs_ = part->follows();
      if (hasLimbs_ || mesh->positions.empty()) return outline_.clear();
      const Matrix4& place = part->node().world();
      for (size_t i = 0; i < mesh->positions.size(); i += mesh->positions.size() / Most + 1)
        outline_.push_back(place.Point(mesh->positions[i]));
    }
  }

  // What else can be used there, as shares of the picture: on it, the prompt would seem to be about that. Not what the
  // thing lies on, or stands in.
  void AddNeighbours(const Camera& camera, const Rect& thing, std::vector<Rect>& places) const {
    constexpr float Beside = 0.3f;  // so much of the thing may lie behind it, or before it
    for (const Bounds& one : neighbours_) {
      if (camera.ToScreen(one.center()).z <= camera.near) continue;
      const Rect area = ShareOf(QueltSight::OnScreen(camera, one), camera.Area()), common = Common(area, thing);
      if (common.width * common.height < Beside * thing.width * thing.height) places.push_back(area);
    }
  }

  // The top of their head, if it is a person.
  std::optional<Vector3> Head() const { return hasLimbs_ && all_ ? TopOfHead::Of(*all_) : std::nullopt; }

  // As a share of the picture. Of what lies beyond its edge, such as right before one's feet, that edge.
  Rect Seen(const Camera& camera, const Bounds& bounds) const {
    constexpr float Edge = 0.002f;
    if (bounds.Empty() || camera.ToScreen(bounds.center()).z <= camera.near) return {};
    Rect seen = QueltSight::OnScreen(camera, bounds);
    constexpr float Trunk = 0.5f;  // of the width of what is around somebody: the rest is mostly air
    if (hasLimbs_) seen = {seen.center().x - Trunk * seen.width / 2, seen.y, Trunk * seen.width, seen.height};
    if (const std::optional<Vector3> head = Head()) seen.height = std::max(camera.ToScreen(*head).y - seen.y, 1.0f);
    if (!outline_.empty()) {
      Vector2 least{1e9f, 1e9f}, most{-1e9f, -1e9f};
      for (const Vector3& corner : outline_) {
        const Vector3 at = camera.ToScreen(corner);
        if (at.z <= camera.near) continue;
        least = {std::min(least.x, at.x), std::min(least.y, at.y)};
        most = {std::max(most.x, at.x), std::max(most.y, at.y)};
      }
      seen = {least.x, least.y, most.x - least.x, most.y - least.y};
    }
    const Rect share = ShareOf(seen, camera.Area());
    const float x = std::clamp(share.x, 0.0f, 1 - Edge), y = std::clamp(share.y, 0.0f, 1 - Edge);
    return {x, y, std::clamp(share.right() - x, Edge, 1 - x), std::clamp(share.top() - y, Edge, 1 - y)};
  }

  void Keep(const Box& plate, const Camera& camera, const Rect& thing) {  // a share of the picture
    constexpr float Apart = 0.25f, Glide = 14;                            // the first in heights of the plate
    const std::optional<Rect> share = ClearOfCards::AreaOf(plate, camera);
    if (!share || share->height <= 0 || thing.width <= 0) return;
    const Rect picture = camera.Area(), here = FromShare(*share, picture), there = FromShare(thing, picture);
    const Vector2 gap = GapBetween(there, here), way = there.center() - here.center();
    const float far = gap.Length() / here.height;
    Vector2 wanted;
    if (far > Apart)
      wanted = Vector2{std::copysign(gap.x, way.x), std::copysign(gap.y, way.y)} * ((1 - Apart / far) / here.height);
    way_ = way_ ? *way_ + (wanted - *way_) * std::min(Glide * Clock::RealDelta(), 1.0f) : wanted;
    const Vector2 by = *way_ * here.height;
    node().SetPosition(camera.ToWorld(camera.ToScreen(node().position()) + Vector3{by.x, by.y, 0}));
  }

 private:
  void FindNeighbours(const Node* thing, const Bounds& bounds) {
    constexpr float Near = 3;  // metres
    neighbours_.clear();
    if (bounds.Empty()) return;
    for (const QueltInteractable* one : InteractableFocus::Now->awake) {
      const bool isOther = one->about == QueltInteractable::About::Thing && &one->Target() != thing;
      if (!isOther || Distance(one->node().position(), bounds.center()) > Near) continue;
      if (const Bounds area = QueltSight::DrawnArea(&one->Target()); !area.Empty()) neighbours_.push_back(area);
    }
  }

  std::optional<Vector2> way_;  // in heights of the plate
  std::vector<Bounds> neighbours_;
  std::vector<Vector3> outline_;
  Ref<Node> all_;
  bool hasLimbs_ = false;
};

// Somebody pressed here and let go here, and didn't look around meanwhile.
bool IsClick(const PointerEvent& event) {
  const bool dragged = event.kind != PointerEvent::Tracked &&
                       (event.position - event.pressPosition).Length() > Screen::Slip(QueltInteractable::ClickSlop);
  return event.pressed && !dragged && event.button == PointerEvent::Left &&
         !QueltInteractable::IsSecondPress(event.position);
}

class PromptDeed final : public Component, public DownHandler, public UpHandler {
 public:
  void (*act)() = nullptr;
  void OnPointerDown(PointerEvent& event) override { QueltTouchFingers::Share(event); }
  void OnPointerUp(PointerEvent& event) override {
    if (IsClick(event)) act();
  }
};
}  // namespace

QueltWorldPrompt& QueltWorldPrompt::Create(Node& anchor, float height, std::string_view key, std::string_view icon,
                                           std::string_view hintKey) {
  Node& node = Scenes::Active().Add("QueltPrompt");
  node.SetActive(false);
  node.layer = static_cast<uint8_t>(Layers::Number("UI"));
  node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(CanvasOrder);
    canvas.textSharpness = 4;
  });
  node.Add<PointerTester>();
  node.Add<RayTester>();
  node.Need<Box>().SetSize(Card);
  node.SetLocalScale(One * MetresPerUnit);
  QueltWorldPrompt& prompt = node.Add<QueltWorldPrompt>();
  prompt.Follow(anchor, height);
  prompt.Build();
  prompt.Set(key, icon);
  prompt.SetHint(hintKey);
  return prompt;
}

void QueltWorldPrompt::Build() {
  group_ = node().Add<Group>([](Group& group) { group.SetAlpha(0); });
  node().Add<QueltPaper>();  // it hangs in the house, as names do
  Image& pill = Factory::Panel(node(), "Pill", ColorRole::SurfaceRaised, 500);
  Factory::Row(pill.node(), 14, AroundWords).SetExpand(false, false);
  Factory::Size(pill, -1, PillHeight);  // its round ends would like more
  ContentFitter& fitter = pill.node().Need<ContentFitter>();
  fitter.SetWidth(ContentFitter::Preferred);
  fitter.SetHeight(ContentFitter::Preferred);
  Image& edge = Factory::Outline(pill.node(), "Edge", ColorRole::Border, 500, 2);
  Factory::Stretch(edge.box());
  Factory::Size(edge).SetIgnored(true);
  tail_ = PlateTail::On(pill.node(), Tail, {1, 1, 1, 1});

  Image& badge = Factory::Panel(pill.node(), "Badge", ColorRole::Accent, 500);
  Factory::Size(badge, 56, 56);
  icon_ = QueltIconSprites::Make(badge.node(), "Icon", "touch_app", 32, {1, 1, 1, 1});
  icon_->node().Add<QueltThemedImage>([](QueltThemedImage& themed) { themed.role = ColorRole::TextOnAccent; });

  Node& words = Factory::Rect(pill.node(), "Words");
  Factory::Column(words, 0);
  label_ = Factory::Text(words, "Label", TextRole::BodyStrong);
  label_->node().Get<QueltThemedText>()->keepAuthoredSize = true;
  label_->SetSize(Letters).SetWrap(false);
  hint_ = KeyLine::Add(words, "Hint", TextRole::Caption, ColorRole::TextSecondary,
                       QueltPhoneSize::IsPhone() || DeviceManager::IsHeadset() ? 27 : 22);
  hint_->written = {this, [this] { QueltOnTop::Apply(&hint_->node()); }};
  QueltOnTop::Apply(&node());
}

void QueltWorldPrompt::Set(std::string_view key, std::string_view icon, QueltLoc::Arguments arguments) {
  LocalizedText::Say(label_.Get(), key, std::move(arguments));
  QueltIconSprites::Set(icon_.Get(), icon);
}

void QueltWorldPrompt::SetHint(std::string_view key) { hint_->Say(key); }

void QueltWorldPrompt::SetDeeds(const std::vector<Deed>& deeds) {
  if (deeds_ == deeds) return;
  deeds_ = deeds;
  Node& pill = *node().Child("Pill");
  for (const char* old : {"Line", "Deeds"}) {
    if (Node* part = pill.Child(old)) DestroyNow(*part);
  }
  if (deeds.empty()) return;
  Factory::Size(Factory::Divider(pill, "Line", true), 2, PillHeight / 2);
  Node& column = Factory::Rect(pill, "Deeds");
  Factory::Column(column, 2);
  for (const Deed& deed : deeds) AddDeed(column, deed);
  QueltOnTop::Apply(&pill);
}

void QueltWorldPrompt::AddDeed(Node& column, const Deed& deed) {
  constexpr float Words = 22, High = 32;
  Image& row = Factory::Panel(column, std::string(deed.textKey), ColorRole::SurfaceRaised, 8);  // takes the press
  Factory::Row(row, 8).SetExpand(false, false);
  Factory::Size(row, -1, High);
  KeyLine::Key(row.node(), deed.key, High - 2);
  Label& words = Factory::Text(row.node(), "Label", TextRole::Caption);
  auto& look = *words.node().Get<QueltThemedText>();
  look.SetColor(ColorRole::TextPrimary);
  look.keepAuthoredSize = true;
  words.SetSize(Words).SetWrap(false).pointerTarget = false;
  LocalizedText::Say(&words, deed.textKey);
  row.node().Add<PromptDeed>().act = deed.act;
}

void QueltWorldPrompt::SetBrief(bool brief) {
  Node &pill = *node().Child("Pill"), &badge = *pill.Child("Badge");
  if (pill.Child("Words")->active() != brief) return;
  pill.Child("Words")->SetActive(!brief);
  const bool small = brief && !DeviceManager::IsMobile();  // fingers need all of it
  pill.Get<RowLayout>()->SetPadding(small ? Padding{2, 2, 2, 2} : brief ? AroundIcon : AroundWords);
  DestroyNow(tail_->node());
  tail_ = PlateTail::On(pill, small ? BriefTail : Tail, {1, 1, 1, 1});
  const float height = small ? BriefHeight : PillHeight, width = brief ? height : -1;
  pill.Need<LayoutSize>().SetMinWidth(width).SetPreferredWidth(width).SetMinHeight(height).SetPreferredHeight(height);
  const auto paint = [](Node& part, ColorRole role, float opacity) {
    auto& look = *part.Get<QueltThemedImage>();
    look.opacity = opacity;
    look.SetRole(role);
  };
  paint(pill, brief ? ColorRole::Surface : ColorRole::SurfaceRaised, brief ? 0.8f : 1);
  paint(badge, ColorRole::Accent, brief ? 0 : 1);
  paint(icon_->node(), brief ? ColorRole::TextMuted : ColorRole::TextOnAccent, 1);
}

void QueltWorldPrompt::SetShown(bool shown) {
  shown_ = shown;
  if (shown && !node().active()) {
    node().Need<BesideThing>().Begin();
    node().Need<ClearOfCards>().Begin();
    node().Need<StaysForPointer>().Begin();
  }
  if (shown) node().SetActive(true);
  if (group_) group_->SetBlocksHits(shown);
}

namespace {
// As large on the screen from everywhere. Right before somebody's eyes in a headset it doesn't shrink to nothing.
float UnitAt(float distance) {
  constexpr float Least = 0.25f;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || DeviceManager::IsHeadset())
    return QueltWorldPrompt::MetresPerUnit * std::max(Least, distance / QueltWorldPrompt::ReadingDistance);
  return LettersInRoom::LargestAt(*eye, eye->node().position() + eye->node().forward() * distance) / Letters;
}
}  // namespace

namespace {
// What a prompt covers neither at its usual place nor where cards have pushed it to, as shares of the picture.
struct Covered {
  std::span<const Rect> places;
  size_t rather = 0;  // the last ones: if there is room for that
};

// Heads, with the chests of others and the air over them: there, a prompt would seem to be about them. Also a small
// thing that it is about itself, but not one's own back while that is like glass. If there is room, it leaves free the
// whole of oneself and of people who stand farther away, of its thing, unless that fills much of the picture, and of
// other things that can be used.
Covered KeepsOff(const Camera& camera, const Rect& thing, const Box& plate, const BesideThing& beside) {
  constexpr float Small = 1.5f;                       // in heights of the plate
  constexpr float Chest = 2, Body = 4.4f;             // in heights of a head, below it
  constexpr float MostHigh = 0.45f, MostWide = 0.3f;  // of the picture
  static std::vector<Rect> places;                    // its room serves the next look
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const std::span<const Rect> others = HeadsInView::OfOthers(camera);
  if (me && OwnBodyFade::Thin(me->node()))
    places.assign(others.begin(), others.end());
  else
    places = HeadsInView::Now(camera);
  const std::optional<Rect> seen = ClearOfCards::AreaOf(plate, camera);
  if (!seen || thing.width <= 0 || thing.height <= 0) return {places};
  std::optional<Rect> back;
  if (places.size() > others.size()) {
    back = places.back();
    // The area is as wide as one's head, which is about as high.
    const Rect picture = camera.Area();
    const float head = std::min(back->height, back->width * picture.width / picture.height);
    places.back() = {back->x, back->top() - head, back->width, head};
  }
  for (Rect& head : places) {
    // The area of a person is as wide as their arms can reach: others stand in it, too.
    const bool isTheirs = std::abs(head.center().x - thing.center().x) < head.width / 2;
    if (isTheirs && thing.Contains(head.center())) continue;
    const bool isOther = &head < places.data() + others.size();  // one's own back comes last
    const float chest = isOther ? Chest * head.height : 0;
    head.y -= chest;
    head.height += chest + seen->height;
  }
  const bool isSmall = thing.height < Small * seen->height;
  if (isSmall) places.push_back(thing);
  const size_t always = places.size();
  if (back) places.push_back(*back);
  if (!isSmall && thing.height < MostHigh && thing.width < MostWide) places.push_back(thing);
  for (const Rect& head : others) {
    constexpr float Arms = 0.3f;  // of the head's width, at either side
    if ((1 + Body) * head.height < MostHigh)
      places.push_back({head.x - Arms * head.width, head.y - Body * head.height, (1 + 2 * Arms) * head.width,
                        (1 + Body) * head.height});
  }
  beside.AddNeighbours(camera, thing, places);
  return {places, places.size() - always};
}

}  // namespace

float QueltWorldPrompt::WidthAt(float distance) { return Card.x * UnitAt(distance); }

void QueltWorldPrompt::OnPointerDown(PointerEvent& event) {
  if (held) {
    if (event.button == PointerEvent::Left) Pressed();
  } else {
    QueltTouchFingers::Share(event);
  }
}

// The prompt may have moved on below the finger, since people walk while they tap.
void QueltWorldPrompt::OnPointerUp(PointerEvent& event) {
  if (!held && IsClick(event)) Pressed();
}

void QueltWorldPrompt::OnLateFrame() {
  float step = Clock::RealDelta() / FadeSeconds;
  alpha_ = Clamp01(alpha_ + (shown_ ? step : -step));
  group_->SetAlpha(alpha_);
  if (!shown_ && alpha_ == 0) {
    Hovered = false;
    return node().SetActive(false);
  }
  if (!anchor_) return Destroy(node());
  node().Get<Canvas>()->SetEnabled(!Quiet::Now());  // nobody sits down in the middle of a film
  node().SetPosition(anchor_->position() + Up * height_);
  if (Node* eye = QueltViewer::Eye()) Face(*eye);
  if (QueltMotion::Reduced()) return;
  node().SetPosition(node().position() + Up * (0.01f * std::sin(2 * static_cast<float>(Clock::RealTime()))));
}

void QueltWorldPrompt::StandLow(const Camera& camera) {
  constexpr float Low = 0.1f;  // of the picture's height
  const Rect picture = camera.Area();
  node().SetPosition(camera.ToWorld({picture.center().x, picture.y + Low * picture.height, ReadingDistance}));
  node().SetRotation(camera.node().rotation());
  node().SetLocalScale(One * UnitAt(ReadingDistance));
  const Box& pill = *node().Child("Pill")->Get<Box>();
  node().Need<ClearOfCards>().Keep(pill, camera, {.aside = FarthestAside, .up = AsideUp});
  const std::optional<Rect> area = node().Need<StaysForPointer>().Keep(pill, camera);
  if (area && shown_) place_.Stand(*area, ReadingDistance);
  tail_->Hide();
}

void QueltWorldPrompt::Face(const Node& eye) {
  bool headset = DeviceManager::IsHeadset();
  if (ofOneself && !headset) return StandLow(*QueltViewer::Camera());
  Vector3 away = node().position() - eye.position();
  if (away.LengthSquared() > 1e-4f) node().SetRotation(headset ? Quaternion::Looking(away) : eye.rotation());
  // On a flat screen, what stands at its side isn't smaller than in the middle, though further away.
  const float distance = headset ? away.Length() : Dot(away, eye.forward());
  const float unit = UnitAt(distance);
  node().SetLocalScale(One * unit);
  if (headset) return;
  // Prompts are larger from afar and on phones. They grow upwards alone, so that they cover no words on their thing.
  const float least = std::min(unit, MetresPerUnit * std::min(distance / ReadingDistance, 1.0f));
  node().SetPosition(node().position() + eye.rotation() * Up * (PillHeight / 2 * (unit - least)));
  Camera& camera = *QueltViewer::Camera();
  Vector3 seen = camera.ToScreen(node().position());
  const float screen = camera.PixelSize().y, shown = std::clamp(seen.y, Lowest * screen, Highest * screen);
  if (seen.z > 0 && seen.y != shown) {
    float metresPerPixel = 2 * seen.z * std::tan(camera.fieldOfView * ToRadians / 2) / std::max(screen, 1.0f);
    node().SetPosition(node().position() + eye.rotation() * Up * ((shown - seen.y) * metresPerPixel));
  }
  const Box& pill = *node().Child("Pill")->Get<Box>();
  const Rect about = FindThing(camera);
  node().Need<BesideThing>().Keep(pill, camera, about);
  const Covered covered = KeepsOff(camera, about, pill, node().Need<BesideThing>());
  constexpr float BesideButtons = 0.03f;  // of the screen's height: a thumb hits the right one
  node().Need<ClearOfCards>().Keep(pill, camera,
                                   {.aside = FarthestAside,
                                    .down = AsideDown,
                                    .up = AsideUp,
                                    .notOn = covered.places,
                                    .rather = covered.rather,
                                    .offWords = true,
                                    .air = DeviceManager::IsMobile() ? BesideButtons : ClearOfCards::Air,
                                    .thing = about});
  const std::optional<Rect> area = node().Need<StaysForPointer>().Keep(pill, camera);
  if (!area) return;
  if (shown_) place_.Stand(*area, distance);
  PointAtThing(camera, *area, about);
}

// As a share of the picture.
Rect QueltWorldPrompt::FindThing(const Camera& camera) {
  constexpr double Every = 0.15;  // seconds
  if (const double now = Clock::RealTime(); now >= nextLook_) {
    nextLook_ = now + Every;
    thing_ = {};
    thing(thing_);
    const QueltInteractable* used = QueltInteractable::Focused();
    const bool isAll = used && !used->targetArea && used->PromptTransform() == &node();
    node().Need<BesideThing>().Look(isAll ? &used->Target() : nullptr, thing_);
  }
  return node().Need<BesideThing>().Seen(camera, thing_);
}

namespace {
// Right before a head, on the side from which one looks at it there; in pixels.
Vector2 RimOfHead(const Camera& camera, Vector3 top, Vector2 from) {
  constexpr float Half = 0.15f;  // metres
  const Vector3 seen = camera.ToScreen(top - Up * Half);
  const Vector2 middle{seen.x, seen.y}, way = from - middle;
  return middle + way * ((camera.ToScreen(TopOfHead::Over(camera, top)).y - middle.y) / std::max(way.Length(), 1.0f));
}
}  // namespace

// Others may stand behind the plate: without its tail, it would seem to be about them.
void QueltWorldPrompt::PointAtThing(const Camera& camera, const Rect& plate, const Rect& share) {
  const Rect picture = camera.Area(), seen = FromShare(share, picture);
  if (seen.width <= 0 || seen.height <= 0) return tail_->Hide();
  // Onto the nearest part of it, as if it were round: corners of its area are mostly air. What is large begins sooner.
  constexpr float Air = 0.15f, MostAir = 0.35f;  // of its size, and of the plate's height
  const auto inwards = [&](float size) { return size / 2 - std::min(Air * size, MostAir * plate.height); };
  const Vector2 middle = seen.center(), half{inwards(seen.width), inwards(seen.height)}, here = plate.center();
  const std::optional<Vector3> head = node().Need<BesideThing>().Head();
  const Vector2 at = head ? RimOfHead(camera, *head, here)
                          : Vector2{std::clamp(here.x, middle.x - half.x, middle.x + half.x),
                                    std::clamp(here.y, middle.y - half.y, middle.y + half.y)};
  if (plate.Contains(at)) return tail_->Hide();
  if (!ClearOfCards::ShowsRoom(ShareOf({at.x, at.y, 1, 1}, picture)) || ClearOfCards::WordsLieBetween(plate, seen))
    return tail_->Hide();  // it would lead to a card, or through words
  tail_->SetColor(node().Child("Pill")->Get<Image>()->color());
  tail_->PointAt(camera.ToWorld({at.x, at.y, camera.ToScreen(node().position()).z}));
}
