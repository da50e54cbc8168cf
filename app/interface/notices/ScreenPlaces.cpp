#include "app/interface/notices/ScreenPlaces.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltUiScale.h"
#include "base/Only.h"
#include "base/Rects.h"
#include "engine/scene/Loop.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

Only<ScreenPlaces> thePlaces;
PerRun<std::vector<Ref<Box>>> pieces;

constexpr float Edge = 20, Top = 100, Air = 12, BesideBars = 16, BarsMiddle = 50;
constexpr size_t MostScores = 3;

// How a place hangs on the screen, and how wide its cards may be. On phones letters are larger.
struct Spot {
  Vector2 anchor;
  Align align;
  float spacing, wide, narrow, phone;
  float growth;  // on phones
};
constexpr Spot Spots[] = {{{0, 1}, Align::UpperLeft, Air, 360, 300, 407, 1.1f},         // Left
                          {{1, 1}, Align::UpperRight, Air, 340, 280, 407, 1.1f},        // Right
                          {},                                                           // RightAlone stands there
                          {{0.5f, 1}, Align::MiddleCenter, 8, 0, 0, 0, 1.45f},          // Scores
                          {{0.5f, 0}, Align::LowerCenter, 8, 1200, 900, 880, 1.35f},    // Bottom
                          {{1, 0}, Align::MiddleCenter, 8, 92, 92, 92, 1},              // Bag, on phones
                          {{0.5f, 0}, Align::LowerCenter, Air, 900, 640, 880, 1.35f},   // Conversation
                          {},                                                           // Narration stands there
                          {{0.5f, 1}, Align::UpperCenter, Air, 580, 456, 560, 1.35f}};  // News
const Spot& SpotOf(ScreenPlace place) { return Spots[static_cast<size_t>(place)]; }

template <class F>
void EachCard(const Box& place, F call) {
  for (Node* child : place.node().children()) {
    if (ScreenCard* card = child->active() ? child->Get<ScreenCard>() : nullptr) call(*card);
  }
}

}  // namespace

ScreenPlaces& ScreenPlaces::Ensure() {
  if (thePlaces) return *thePlaces;
  ScreenPlaces& places = MakeOverlay("ScreenPlaces", Order, false).node().Add<ScreenPlaces>();
  // Places built later lie above.
  for (ScreenPlace place : {ScreenPlace::Left, ScreenPlace::Right, ScreenPlace::Scores, ScreenPlace::Bottom,
                            ScreenPlace::Bag, ScreenPlace::Conversation, ScreenPlace::News})
    places.BuildBox(place);
  thePlaces = places;
  return places;
}

void ScreenPlaces::BuildBox(ScreenPlace place) {
  constexpr std::string_view Names[] = {"Left", "Right", "", "Scores", "Bottom", "Bag", "Conversation", "", "News"};
  const Spot& spot = SpotOf(place);
  const bool alone = place == ScreenPlace::News && DeviceManager::IsHeadset();
  Node& canvas = alone ? MakeOverlay("QueltNews", Order, false).node() : node();
  Box& box = Factory::Rect(canvas, std::string(Names[static_cast<size_t>(place)]));
  box.SetAnchors(spot.anchor).SetPivot(spot.anchor);
  if (place == ScreenPlace::Scores) {
    Factory::Row(box, spot.spacing, {}, spot.align);
  } else {
    Factory::Column(box, spot.spacing, {}, spot.align).SetExpand(false, false);
  }
  box.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  if (DeviceManager::IsMobile()) box.node().SetLocalScale(One * spot.growth);
  boxes_[static_cast<size_t>(place)] = box;
}

Canvas& ScreenPlaces::NewsCanvas() const { return *Canvas::Of(BoxOf(ScreenPlace::News).node()); }
bool ScreenPlaces::NewsFloat() const { return NewsCanvas().kind() == Canvas::Kind::World; }

ScreenCard& ScreenPlaces::Add(ScreenPlace place, std::string name, int rank) {
  ScreenPlaces& places = Ensure();
  Node& node = Factory::Rect(places.BoxOf(ScreenPlace::Left), std::move(name));
  ScreenCard& card = node.Add<ScreenCard>([&](ScreenCard& made) {
    made.place_ = place;
    made.rank_ = rank;
  });
  card.Build();
  places.Sort(card);
  return card;
}

void ScreenPlaces::Avoid(Box& piece) {
  std::erase_if(*pieces, [](const Ref<Box>& one) { return !one; });
  pieces->push_back(piece);
}

// Phones have the task between the bars, and beside the rail what others have at their sides.
Box& ScreenPlaces::HostOf(const ScreenCard& card) const {
  const bool phone = DeviceManager::IsMobile();
  switch (card.place_) {
    case ScreenPlace::Left: return BoxOf(phone && card.rank_ == 0 && !card.opened_ ? ScreenPlace::Scores : card.place_);
    case ScreenPlace::Right: return BoxOf(phone ? ScreenPlace::Left : card.place_);
    case ScreenPlace::RightAlone: return BoxOf(ScreenPlace::Right);
    case ScreenPlace::Bag: return BoxOf(phone ? card.place_ : ScreenPlace::Bottom);
    case ScreenPlace::Narration: return BoxOf(ScreenPlace::Conversation);
    default: return BoxOf(card.place_);
  }
}

void ScreenPlaces::Sort(ScreenCard& card) {
  Node& host = HostOf(card).node();
  if (card.node().parent() != &host) card.node().SetParent(&host, Keep::Local);
  const auto before = [&](const ScreenCard& other) {
    return std::pair(other.place_, other.rank_) <= std::pair(card.place_, card.rank_);
  };
  int index = 0;
  for (Node* child : host.children()) {
    const ScreenCard* other = child->Get<ScreenCard>();
    index += other && other != &card && before(*other);
  }
  card.node().SetIndex(index);
}

// ---- once in each frame, before it is drawn

void ScreenPlaces::OnEnable() { Loop::Now().beforeCanvases.Listen(this, &ScreenPlaces::Arrange); }
void ScreenPlaces::OnDisable() { Loop::Now().beforeCanvases.Stop(this); }

void ScreenPlaces::Arrange() {
  Canvas& canvas = *node().Get<Canvas>();
  const bool plays = !(*Away)();
  for (Canvas* one : {&canvas, &NewsCanvas()})
    if (one->enabled() != plays) one->SetEnabled(plays);
  if (!plays) return;
  Layout::Update();
  size_ = canvas.node().Get<Box>()->size();
  phone_ = DeviceManager::IsMobile();
  narrow_ = size_.x < QueltUiScale::Narrow;

  const Box& news = BoxOf(ScreenPlace::News);
  const float newsTop = NewsFloat() ? 0 : (phone_ ? 111 : Top) + QueltStandingNotice::Reach();
  float half = 0, aside = 0;  // from the middle, where a panel of the rail reaches that far
  EachCard(news, [&](ScreenCard& card) { half = std::max(half, Layout::Preferred(*card.node().Get<Box>(), 0) / 2); });
  half = std::min(half, news.width() / 2) * news.node().localScale().x;
  if (half > 0 && !NewsFloat()) {
    EachPiece({size_.x / 2 - half, newsTop, half, 100}, [&](const Rect& panel) {
      if (panel.center().x < size_.x / 2) aside = std::max(aside, panel.right() + Air - size_.x / 2 + half);
    });
  }
  Put(ScreenPlace::News, {aside, -newsTop});
  Put(ScreenPlace::Conversation, {0, phone_ ? 23.0f : 36});
  Put(ScreenPlace::Bottom, {0, phone_ ? 23.0f : Edge});
  Put(ScreenPlace::Bag, {-177, 246});
  bool talk = false;
  EachCard(BoxOf(ScreenPlace::Conversation),
           [&](ScreenCard& card) { talk = talk || card.place_ == ScreenPlace::Conversation; });
  EachCard(BoxOf(ScreenPlace::Conversation),
           [&](ScreenCard& card) { card.GiveWay(talk && card.place_ == ScreenPlace::Narration); });
  const bool covered = Talking() || (*WindowOpen)();
  for (ScreenPlace place : {ScreenPlace::Bottom, ScreenPlace::Bag})
    EachCard(BoxOf(place), [&](ScreenCard& card) { card.GiveWay(covered); });
  ArrangeLeft();
  ArrangeRight();
  ArrangeScores();
}

bool ScreenPlaces::Talking() {
  bool talk = (*TalkInRoom)();
  if (thePlaces) EachCard(thePlaces->BoxOf(ScreenPlace::Conversation), [&](ScreenCard&) { talk = true; });
  return talk;
}

const ScreenCard* ScreenPlaces::Task() {
  const ScreenCard* task = nullptr;
  for (ScreenPlace place : {ScreenPlace::Scores, ScreenPlace::Left}) {
    if (!thePlaces) break;
    EachCard(thePlaces->BoxOf(place), [&](const ScreenCard& card) {
      if (!task && card.place_ == ScreenPlace::Left && card.IsSeen()) task = &card;
    });
  }
  return task;
}

void ScreenPlaces::Put(ScreenPlace place, Vector2 corner) {
  constexpr float Sticks = 516;  // what they take at both sides of a phone
  const Spot& spot = SpotOf(place);
  const float phone = spot.align == Align::LowerCenter ? std::min(spot.phone, size_.x - Sticks) : spot.phone;
  const float widest = phone_ ? phone / spot.growth : narrow_ ? spot.narrow : spot.wide;
  BoxOf(place).SetSize(0, widest).SetAnchoredPosition(corner);
}

Rect ScreenPlaces::AreaOf(const Box& piece) const {
  const Rect all = node().Get<Box>()->rect();
  const Matrix4 inside = node().world().Inverse();
  const std::array<Vector3, 4> corners = piece.Corners();
  const Vector3 low = inside.Point(corners[0]), high = inside.Point(corners[2]);
  return {low.x - all.x, all.top() - high.y, high.x - low.x, high.y - low.y};
}

template <class F>
void ScreenPlaces::EachPiece(const Rect& within, F call) const {
  for (const Ref<Box>& piece : *pieces) {
    if (!piece || !piece->node().shown()) continue;
    const Rect area = AreaOf(*piece);
    if (Overlap(area, within)) call(area);
  }
}

// Shows as many as there is room for, the first in any case.
template <class F>
void ScreenPlaces::Stack(ScreenPlace place, float top, F givesWay) {
  const Box& box = BoxOf(place);
  const Rect own = AreaOf(box);
  const float growth = box.node().localScale().y;
  float lowest = size_.y - Edge;
  EachCard(BoxOf(ScreenPlace::Conversation), [&](ScreenCard& card) {
    const Rect talk = AreaOf(*card.node().Get<Box>());
    if (talk.x < own.right() && talk.right() > own.x) lowest = std::min(lowest, talk.y - Air);
  });
  bool first = true;
  EachCard(box, [&](ScreenCard& card) {
    bool away = givesWay(card);
    if (!away) {
      top += Layout::Preferred(*card.node().Get<Box>(), 1) * growth;
      away = top > lowest && !first;
      top += Air * growth;
      first = false;
    }
    card.GiveWay(away);
  });
}

// Beside a panel of the rail; where there is no room for both, only the first is left, as a pill above the panel.
void ScreenPlaces::ArrangeLeft() {
  const float widest = narrow_ ? 300 : 360;
  const float usual = phone_ ? 157 : 96;
  float left = usual, top = Top;
  bool squeezed = false;
  EachPiece({left, Top, widest, 200}, [&](const Rect& panel) {
    if (narrow_ && !phone_) {
      squeezed = true;
    } else {
      left = std::max(left, panel.right() + Air);
    }
  });
  if (phone_ && left > usual) top = std::max(Top + QueltStandingNotice::Reach(), NewsReach(left) + Air);
  Put(ScreenPlace::Left, {left, -top});
  const ScreenCard* first = nullptr;
  Stack(ScreenPlace::Left, top, [&](ScreenCard& card) {
    if (!first) first = &card;
    card.Shorten(phone_ || squeezed);
    return squeezed && first != &card;
  });
}

// Below the map.
void ScreenPlaces::ArrangeRight() {
  constexpr float Side = 22;
  const float widest = narrow_ ? 280 : 340;
  float top = Top;
  EachPiece({size_.x - Side - widest, Top, widest, 240},
            [&](const Rect& map) { top = std::max(top, map.top() + BesideBars); });
  const ScreenCard* newest = nullptr;
  EachCard(BoxOf(ScreenPlace::Right), [&](ScreenCard& card) {
    if (card.place_ == ScreenPlace::RightAlone && (!newest || card.shownAt_ > newest->shownAt_)) newest = &card;
  });
  // A calculator without its lowest keys is worse than a covered map.
  if (newest) {
    const float height =
        Layout::Preferred(*newest->node().Get<Box>(), 1) * BoxOf(ScreenPlace::Right).node().localScale().y;
    top = std::max(Top, std::min(top, size_.y - Side - height));
  }
  Put(ScreenPlace::Right, {-Side, -top});
  Stack(ScreenPlace::Right, top, [&](ScreenCard& card) { return newest && newest != &card; });
}

ScreenPlaces::Span ScreenPlaces::BetweenBars() {
  const ScreenPlaces& places = Ensure();
  const float width = places.node().Get<Box>()->width();
  Span free{BesideBars, width - BesideBars};
  places.EachPiece({0, BarsMiddle, width, 1}, [&](const Rect& bar) {
    if (bar.center().x < width / 2) {
      free.from = std::max(free.from, bar.right() + BesideBars);
    } else {
      free.to = std::min(free.to, bar.x - BesideBars);
    }
  });
  return free;
}

// In the middle of the screen, if the bars at both sides leave room there. Phones show the task and one score.
void ScreenPlaces::ArrangeScores() {
  constexpr float LeastTask = 303;
  const float top = phone_ ? 21 : 36, middle = size_.x / 2;
  const auto [from, to] = BetweenBars();
  Box& row = BoxOf(ScreenPlace::Scores);
  const Spot& spot = SpotOf(ScreenPlace::Scores);
  const float growth = phone_ ? spot.growth : 1, room = std::max(to - from, 0.0f);
  float used = 0;
  size_t scores = 0;
  EachCard(row, [&](ScreenCard& card) {
    const bool task = card.place_ == ScreenPlace::Left;
    card.Shorten(task);
    if (task) card.FitWords(room < LeastTask ? room / growth : size_.x);
    const float own = Layout::Preferred(*(task ? card.node() : card.body()).Get<Box>(), 0), width = own * growth;
    if (!task) card.node().Need<LayoutSize>().SetMinWidth(own);  // the task's words give way
    const float least = task ? std::min(width, LeastTask) : width;
    const bool away = !task && (++scores > (phone_ ? 1 : MostScores) || std::min(used, LeastTask) + least > room);
    if (!away) used += width + spot.spacing * growth;
    card.GiveWay(away);
  });
  used = std::min(used - spot.spacing * growth, room);
  const float half = used / 2, centre = std::clamp(middle, from + half, std::max(to - half, from + half));
  row.SetSize(0, std::max(used, 0.0f) / growth).SetAnchoredPosition({centre - middle, -top});
}

float ScreenPlaces::NewsReach(float from) {
  float reach = 0;
  if (!thePlaces) return reach;
  const bool floats = thePlaces->NewsFloat();  // then other notices float at the same height
  EachCard(thePlaces->BoxOf(ScreenPlace::News), [&](ScreenCard& card) {
    if (floats) {
      reach = std::max(reach, card.node().Get<Box>()->height());
      return;
    }
    const Rect area = thePlaces->AreaOf(*card.node().Get<Box>());
    if (area.right() + Air > from) reach = std::max(reach, area.top());
  });
  return reach;
}

Rect ScreenPlaces::AreaOfShare(const Rect& share) {
  const Vector2 all = Ensure().node().Get<Box>()->size();
  return {share.x * all.x, (1 - share.top()) * all.y, share.width * all.x, share.height * all.y};
}

bool ScreenPlaces::IsFree(const Rect& area, ScreenPlace but) {
  Ensure();
  bool free = true;
  thePlaces->EachPiece(area, [&](const Rect&) { free = false; });
  for (size_t i = 0; i < thePlaces->boxes_.size(); ++i) {
    const Ref<Box>& place = thePlaces->boxes_[i];
    if (!place || !free || i == static_cast<size_t>(but)) continue;
    if (i == static_cast<size_t>(ScreenPlace::News) && thePlaces->NewsFloat()) continue;
    EachCard(*place, [&](const ScreenCard& card) {
      free = free && !(card.IsSeen() && Overlap(thePlaces->AreaOf(*card.node().Get<Box>()), area));
    });
  }
  return free;
}

float ScreenPlaces::RightReach() {
  float reach = 0;
  if (!thePlaces) return reach;
  EachCard(thePlaces->BoxOf(ScreenPlace::Right), [&](ScreenCard& card) {
    const Rect area = thePlaces->AreaOf(*card.node().Get<Box>());
    if (card.IsSeen() && area.y < 2 * Top) reach = std::max(reach, thePlaces->size_.x - area.x);
  });
  return reach;
}

}  // namespace Quelt::UI
