#include "app/activity/guides/GuideArrow.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <vector>

#include "app/activity/guides/GuideTargets.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/moving/TalkView.h"
#include "app/people/pointing/HeadsInView.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "base/AlongGround.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::ScreenPlaces;

namespace {

constexpr float Plate = 64, Chevron = 40, Air = 12;
constexpr float Bob = 6;                                                      // the chevron goes so far up and down
constexpr float Narrowest = 66, Widest = 340, Lowest = 24, BesideWords = 12;  // the plate below an arrow

// Over what stands in the room, and below all cards.
Canvas& Screen() {
  static PerRun<Ref<Canvas>> canvas;
  if (!canvas.Get()) {
    canvas.Get() = UI::MakeOverlay("QueltGuideUI", ScreenPlaces::Order - 10);
    canvas.Get()->node().Need<Group>().SetBlocksHits(false);
  }
  return *canvas.Get();
}

float HeightOf(const Node& shape) {
  Bounds drawn;
  return UI::QueltParts::DrawnBounds(&shape, drawn) ? drawn.max.y - shape.position().y : 1;
}

// What one can use now says so itself, and shall be read.
std::optional<Rect> AreaOfPrompt() {
  const QueltInteractable* focused = QueltInteractable::Focused();
  const Node* plate = focused ? focused->PromptTransform() : nullptr;
  const Box* box = plate ? plate->Get<Box>() : nullptr;
  const Camera* eye = QueltViewer::Camera();
  const std::optional<Rect> seen = box && eye ? UI::ClearOfCards::AreaOf(*box, *eye) : std::nullopt;
  return seen ? std::optional(ScreenPlaces::AreaOfShare(*seen)) : std::nullopt;
}

// On what one can use now, an arrow would seem to lead into that.
std::optional<Rect> AreaOfUsable() {
  constexpr float Large = 0.5f;  // of the screen's width or height: there is hardly any room beside it
  const QueltInteractable* focused = QueltInteractable::Focused();
  const Camera* eye = QueltViewer::Camera();
  if (!focused || !eye) return {};
  const Rect share = ShareOf(QueltSight::OnScreen(*eye, focused->Area()), eye->Area());
  if (share.width <= 0 || share.height <= 0 || share.width > Large || share.height > Large) return {};
  return ScreenPlaces::AreaOfShare(share);
}

// Over one's own head, an arrow would seem to be a hat.
std::optional<Rect> AreaOfOneself() {
  const Camera* eye = QueltViewer::Camera();
  const std::optional<Rect> back = eye ? HeadsInView::OwnBack(*eye) : std::nullopt;
  return back ? std::optional(ScreenPlaces::AreaOfShare(*back)) : std::nullopt;
}

// Who stands near: heads with what is below them. An arrow on somebody's chest would seem to be about them.
std::vector<Rect> AreasOfPeople() {
  constexpr float Near = 0.09f, Wide = 2.4f, High = 4;  // of the picture's height; in heads
  std::vector<Rect> areas;
  const Camera* eye = QueltViewer::Camera();
  if (!eye) return areas;
  for (const Rect& head : HeadsInView::OfOthers(*eye)) {
    if (head.height < Near) continue;
    const float low = std::max(head.top() - High * head.height, 0.0f);
    areas.push_back(
        ScreenPlaces::AreaOfShare({head.x - head.width * (Wide - 1) / 2, low, head.width * Wide, head.top() - low}));
  }
  return areas;
}

// What one can read in the room, counted as cards are: from the upper left corner of the screen.
std::vector<Rect> AreasOfWords() {
  std::vector<Rect> areas;
  const Camera* eye = QueltViewer::Camera();
  if (!eye) return areas;
  const Vector2 pixels = eye->PixelSize();
  for (const Rect& words : UI::WordsInRoom::Signs())
    areas.push_back(ScreenPlaces::AreaOfShare(ShareOf(words, {0, 0, pixels.x, pixels.y})));
  return areas;
}

// The chevron stands on this place of the screen, counted from its lower left corner.
bool IsCovered(Vector2 place, Vector2 screen) {
  return !ScreenPlaces::IsFree({place.x - Chevron / 2, screen.y - place.y - Chevron, Chevron, Chevron});
}

Box& PlateBelow(const Node& arrow) { return *arrow.Child("Distance")->Get<Box>(); }

// An arrow with the plate below it, counted from the upper left corner of the screen.
Rect AreaAt(Vector2 fromMiddle, const Node& arrow, Vector2 screen) {
  const Vector2 size{PlateBelow(arrow).width() + 2 * BesideWords, 94};
  return {screen.x / 2 + fromMiddle.x - size.x / 2, screen.y / 2 - fromMiddle.y - Plate / 2, size.x, size.y};
}

// Of two that point the same way, the later one stands farther in.
bool LiesOnAnother(const Rect& area, const Node& arrow, Vector2 screen) {
  for (const Node* other : Screen().node().children()) {
    if (other == &arrow) return false;
    if (other->name == arrow.name && other->active() &&
        Overlap(area, AreaAt(other->Get<Box>()->anchoredPosition(), *other, screen)))
      return true;
  }
  return false;
}

Vector2 Turned(Vector2 way, float degrees) {
  const float sine = std::sin(degrees / ToDegrees), cosine = std::cos(degrees / ToDegrees);
  return {way.x * cosine - way.y * sine, way.x * sine + way.y * cosine};
}

bool IsFocused(const Node* shape) {
  const QueltInteractable* focused = QueltInteractable::Focused();
  return shape && focused && (focused->node().IsBelow(*shape) || shape->IsBelow(focused->node()));
}

}  // namespace

GuideArrow::~GuideArrow() {
  for (const Ref<Box>& piece : {arrow_, chevron_}) {
    if (piece) DestroyNow(piece->node());
  }
  if (chest_) DestroyNow(*chest_);
}

void GuideArrow::Build() {
  Node& screen = Screen().node();
  Box& arrow = Factory::Rect(screen, "GuideArrow");
  arrow.SetSize({Plate, Plate}).SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f});
  arrow.node().Add<Group>();
  arrow.node().Add<UI::QueltPaper>();  // it leads to a task, and belongs to its card
  Factory::Stretch(Factory::Panel(arrow.node(), "Plate", ColorRole::Surface, Plate / 2).box());
  Image& icon = UI::QueltIconSprites::Make(arrow.node(), "Icon", "arrow_upward", 34,
                                           UI::QueltPaper::Legible(arrow.node(), colour_));
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  icon_ = icon.node();
  Box& under = Factory::Panel(arrow.node(), "Distance", ColorRole::Surface, 12).box();  // on light floors, too
  under.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 1}).SetSize({Narrowest, Lowest}).SetAnchoredPosition({0, -34});
  Label& distance = CreatorUI::Words(under.node(), "", TextRole::BodyStrong);
  distance.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Center, AlignY::Middle);
  distance.box().Fill(BesideWords, 0, BesideWords, 0);
  distance_ = distance;
  arrow_ = arrow;

  Box& chevron = Factory::Rect(screen, "GuideChevron");
  chevron.SetSize({Chevron, Chevron}).SetAnchors({0, 0}).SetPivot({0.5f, 0});
  chevron.node().Add<Group>();
  chevron.node().Add<UI::QueltPaper>();
  Factory::Stretch(Factory::Panel(chevron.node(), "Plate", ColorRole::SurfaceRaised, Chevron / 2).box());
  Image& down = UI::QueltIconSprites::Make(chevron.node(), "Icon", "expand_more", 32,
                                           UI::QueltPaper::Legible(chevron.node(), colour_));
  down.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  chevron_ = chevron;
}

void GuideArrow::SayWhere(bool wanted, std::string_view target) {
  if (std::exchange(saysWhere_, wanted) == wanted) return;
  where_ = wanted ? GuideTargets::Say(target) : "";
  shown_ = -1;
}

void GuideArrow::Point(const Aim& aim, float fade) {
  if (DeviceManager::IsHeadset()) return PointFromChest(aim, fade);
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return;
  if (!arrow_) Build();
  constexpr float OverThings = 0.35f, OverPlaces = 1.9f;  // metres
  const Vector2 screen = Screen().node().Get<Box>()->size(), pixels = camera->PixelSize();
  const auto seen = [&](Vector3 place) {  // as shares of the screen, from its lower left
    const Vector3 pixel = camera->ToScreen(place);
    return Vector3{pixel.x / pixels.x, pixel.y / pixels.y, pixel.z};
  };
  const auto onScreen = [](Vector3 at) {
    return at.z > 0 && at.x > 0.04f && at.x < 0.96f && at.y > 0.06f && at.y < 0.94f;
  };
  constexpr float Far = 3, Reach = 1.5f;  // metres
  const float height = aim.shape ? HeightOf(*aim.shape) : 0;
  const Vector3 middle = seen(aim.place + Up * (height / 2));
  const std::optional<Rect> own = HeadsInView::OwnBack(*camera);
  const bool isHidden = own && own->Contains(Vector2{middle.x, middle.y});
  // A thing right before somebody shows itself, unless their own figure hides it. Nothing but the mark says where a
  // place is.
  const bool needsMark = !aim.shape || aim.away > Reach || isHidden;
  const Vector3 above = seen(aim.place + Up * (aim.shape ? height + OverThings : OverPlaces));
  bool inView = onScreen(above);
  // A thing has to be seen itself, not only the air above it. One that is near may reach beyond the upper edge.
  if (aim.shape) inView = (inView || aim.away <= Far) && onScreen(middle);
  Vector2 mark{above.x * screen.x, std::min(above.y * screen.y + 18, screen.y - Chevron - Air)};
  if (inView && needsMark) {  // under a card, nobody would see it
    for (const float lowest = std::max(seen(aim.place).y, 0.0f) * screen.y; IsCovered(mark, screen) && mark.y > lowest;)
      mark.y -= Chevron / 2;
    inView = !IsCovered(mark, screen);
  }
  const bool isThere = IsFocused(aim.shape);
  // While the view frames who talks with them, it isn't from where they stand.
  const bool points = !inView && !isThere && !TalkView::Face();
  arrow_->node().SetActive(points);
  const bool marked = inView && needsMark && !isThere && !ScreenPlaces::Talking();
  chevron_->node().SetActive(marked);
  if (marked) {
    const float bob = Bob * static_cast<float>(std::sin(3 * Clock::RealTime()));
    chevron_->SetAnchoredPosition({mark.x, BesideNames(mark, seen(aim.place).y * screen.y, pixels, screen) + bob});
    chevron_->node().Get<Group>()->SetAlpha(fade);
  }
  if (!points) return;
  const Vector3 place = seen(aim.place);
  Vector2 towards{(place.x - 0.5f) * screen.x, (place.y - 0.5f) * screen.y};
  if (place.z < 0) towards = towards * -1;
  const float length = towards.Length();
  PointFromEdge(aim, length < 0.01f ? Vector2{0, -1} : towards / length, screen, fade);
}

// How high the chevron stands. On a sign, or the name of somebody beside the thing, neither could be read: it points
// from below that, or from above where it would then lie below the thing.
float GuideArrow::BesideNames(Vector2 mark, float lowest, Vector2 pixels, Vector2 screen) {
  constexpr float Sway = 12;       // names move with heads: it only goes back once there is some air
  static std::vector<Rect> names;  // its room serves the next frame
  names.clear();
  place_.AddTaken(names);
  std::ranges::copy(UI::WordsInRoom::Signs(), std::back_inserter(names));
  for (Rect& name : names)
    name = Grown(FromShare(ShareOf(name, {0, 0, pixels.x, pixels.y}), {0, 0, screen.x, screen.y}), beside_ ? Sway : 0);
  std::ranges::sort(names, std::greater(), &Rect::top);
  const auto lies = [&](const Rect& name, float height) {
    return Overlap(name, {mark.x - Chevron / 2, height - Bob, Chevron, Chevron + 2 * Bob});
  };
  float below = mark.y, above = mark.y;
  for (const Rect& name : names) {
    if (lies(name, below)) below = name.y - Chevron - Bob;
  }
  for (const Rect& name : std::views::reverse(names)) {
    if (lies(name, above)) above = name.top() + Bob;
  }
  beside_ = below < mark.y;
  return below >= lowest ? below : above + Chevron < screen.y ? above : mark.y;
}

// As far out as it touches no card and no bar. Where all is taken on its way, it stands beside that, and still points
// there.
void GuideArrow::PointFromEdge(const Aim& aim, Vector2 towards, Vector2 screen, float fade) {
  constexpr float BesideEdge = 37, Above = 80, Step = 24, Least = 120;
  if (const int metres = Numbers::RoundToInt(aim.away); std::exchange(shown_, metres) != metres) {
    const std::string away = UI::QueltLoc::Get("objectives.metres", {metres});
    distance_->SetText(where_.empty() ? away : away + " · " + where_);
    const Vector2 words = distance_->Preferred();
    const float width = std::clamp(words.x + 2 * BesideWords, Narrowest, Widest);
    PlateBelow(arrow_->node()).SetSize({width, std::max(words.y, Lowest)});
  }
  const float side = PlateBelow(arrow_->node()).width() / 2 + BesideEdge;
  const std::optional<Rect> prompt = AreaOfPrompt(), own = AreaOfOneself();
  std::vector<Rect> taken = AreasOfPeople();
  std::ranges::copy(AreasOfWords(), std::back_inserter(taken));
  if (const auto usable = AreaOfUsable()) taken.push_back(*usable);
  // Close to what thumbs press, it would look like one more button.
  constexpr float BesideButtons = 44;
  const float air = DeviceManager::IsMobile() ? BesideButtons : Air;
  const auto touches = [&](Vector2 spot) {
    const Rect plate = AreaAt(spot, arrow_->node(), screen), area = Grown(plate, air);
    return !ScreenPlaces::IsFree(area) || (prompt && Overlap(area, *prompt)) || (own && Overlap(plate, *own)) ||
           std::ranges::any_of(taken, [&](const Rect& one) { return Overlap(plate, one); }) ||
           LiesOnAnother(plate, arrow_->node(), screen);
  };
  Vector2 spot = towards * Least;  // where there is no room at all
  for (const float turn : {0, 20, -20, 40, -40, 60, -60, 80, -80}) {
    const Vector2 way = Turned(towards, turn);
    float out = std::min((screen.x / 2 - side) / std::max(std::abs(way.x), 0.0001f),
                         (screen.y / 2 - Above) / std::max(std::abs(way.y), 0.0001f));
    while (out > Least && touches(way * out)) out -= Step;
    if (out <= Least && touches(way * out)) continue;
    spot = way * out;
    break;
  }
  arrow_->SetAnchoredPosition(spot);
  icon_->SetLocalRotation(Quaternion::Around(Forward, std::atan2(towards.y, towards.x) * 180 / Pi - 90));
  arrow_->node().Get<Group>()->SetAlpha(fade);
}

void GuideArrow::PointFromChest(const Aim& aim, float fade) {
  constexpr float Ahead = 1, Below = 0.45f;  // metres
  constexpr Vector3 Bar{0.02f, 0.02f, 0.12f}, Rim{0.036f, 0.01f, 0.136f};
  const Node* eye = QueltViewer::Eye();
  const auto* panel = QueltVirtualScreen::Instance.Get();
  const bool covered = ScreenPlaces::Talking() || QueltWristMenu::IsOpen() || (panel && panel->IsShowing());
  if (chest_) chest_->SetActive(!covered);
  if (!eye || covered) return;
  if (!chest_) {
    chest_ = Scenes::Active().Add("GuideChestChevron");
    chest_->Add<EditExcludeFromBounds>();
    const Color pale = UI::QueltPaper::OnCards(ColorRole::SurfaceRaised);
    for (const auto& [size, height, paint] : {std::tuple(Rim, -0.016f, pale), std::tuple(Bar, 0.0f, colour_)}) {
      for (const float side : {-1.0f, 1.0f})
        CreatorMarkers::Part(*chest_, Mesh::Box(), {side * 0.045f, height, -0.03f}, Quaternion::Around(Up, -45 * side),
                             size, paint.WithAlpha(0.9f));
    }
  }
  const Vector3 place = eye->position() + HeadingOf(eye->rotation()) * Ahead - Up * Below, way = aim.place - place;
  chest_->SetPosition(place);
  if (way.x * way.x + way.z * way.z > 0.001f)
    chest_->SetRotation(Quaternion::Around(Up, std::atan2(way.x, way.z) * 180 / Pi));
  chest_->SetLocalScale(One * fade);
}

}  // namespace Quelt::Creator
