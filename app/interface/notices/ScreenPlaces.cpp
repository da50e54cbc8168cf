#include "app/interface/notices/ScreenPlaces.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/interface/notices/ScreenMessage.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltUiScale.h"
#include "app/interface/screen/VisualArea.h"
#include "base/Only.h"
#include "base/Rects.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

Only<ScreenPlaces> thePlaces;

struct TaskPlaces {
  Rect open, bar;  // in pixels, as they were last: of the open card, and of the pill between the bars
  WordsBehind behindOpen{WordsBehind::MakesWayForAll}, behindBar;
  double toldAt = -10;  // real time: when somebody last spoke
  bool talks = false;
};
PerRun<TaskPlaces> taskPlaces;
PerRun<bool> leavesMiddle;   // the scores, for the work or for what is said
PerRun<size_t> besideWords;  // which of its places the pill of the task has between the bars

constexpr float Edge = 20, Top = 100, Air = 12, BesideBars = 16, BarsMiddle = 50;
constexpr float UnderGains = 112;  // of the scores. On phones, news stand level with the card of the task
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
float GrowthOf(ScreenPlace place) { return DeviceManager::IsMobile() ? SpotOf(place).growth : 1; }

// The first place where the pill of the task hides neither what that is about nor words, or if there is none, at least
// no large ones. It moves only while the view stands, and goes back once the first one is clear of them.
template <class F>
float BesideWords(const std::array<float, 3>& places, F areaAt) {
  constexpr double Still = 0.3;  // seconds
  constexpr float Clear = 12;    // pixels
  size_t& now = *besideWords;
  if (WordsInRoom::StandsFor() < Still) return places[now];
  for (const bool alsoSmall : {true, false}) {
    const auto isFree = [&](size_t place) {
      const Rect area = Grown(areaAt(places[place]), place == 0 && now != 0 ? Clear : 0);
      return !WordsInRoom::IsTaskUnder(area) && !WordsInRoom::AreCutBy(area, alsoSmall);
    };
    for (const size_t place : {size_t{0}, now, size_t{1}, size_t{2}}) {
      if (isFree(place)) return places[now = place];
    }
  }
  return places[now = 0];
}

float WidthOf(ScreenPlace place, Vector2 screen) {  // of its cards, at most
  const Spot& spot = SpotOf(place);
  if (!DeviceManager::IsMobile()) return screen.x < QueltUiScale::Narrow ? spot.narrow : spot.wide;
  constexpr float BesideTask = 470;  // on tablets, news fit between the task and the map
  if (place == ScreenPlace::News && QueltPhoneSize::IsTablet()) return BesideTask / spot.growth;
  const float between = screen.x - 2 * (QueltPhoneSize::UnderThumbs(screen).x + Air);
  return (spot.align == Align::LowerCenter ? std::min(spot.phone, between) : spot.phone) / spot.growth;
}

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
    // At the left, phones have several short cards below each other, and a press opens them.
    const bool pressed = place == ScreenPlace::Left && QueltPhoneSize::IsPhone();
    constexpr float Short = 40;  // high
    const float usual = Short + spot.spacing,
                apart = pressed ? QueltFingerSize::Apart(canvas, usual * spot.growth) / spot.growth : usual;
    Factory::Column(box, apart - Short, {}, spot.align).SetExpand(false, false);
  }
  box.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  box.node().SetLocalScale(One * GrowthOf(place));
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

// On phones, one line of the task stands between the bars, if it fits there and hides nothing that one reads. They have
// beside the rail what others have at their sides.
Box& ScreenPlaces::HostOf(const ScreenCard& card) const {
  const bool phone = DeviceManager::IsMobile();
  switch (card.place_) {
    case ScreenPlace::Left: {
      const bool isLine = card.rank_ == 0 && (card.IsShort() || !card.opened_);
      const bool above =
          QueltPhoneSize::IsPhone() && isLine && !taskPlaces->behindBar.AreRead() && FitsBetweenBars(card);
      return BoxOf(above ? ScreenPlace::Scores : card.place_);
    }
    case ScreenPlace::Right: return BoxOf(phone ? ScreenPlace::Left : card.place_);
    case ScreenPlace::RightAlone: return BoxOf(ScreenPlace::Right);
    case ScreenPlace::Bag: return BoxOf(phone ? card.place_ : ScreenPlace::Bottom);
    case ScreenPlace::Narration: return BoxOf(ScreenPlace::Conversation);
    default: return BoxOf(card.place_);
  }
}

bool ScreenPlaces::FitsBetweenBars(const ScreenCard& card) const {
  const auto [from, to] = BetweenBars();
  return card.LeastWidth() * GrowthOf(ScreenPlace::Scores) <= to - from;
}

// The bars are longer in some languages, and the screens of tablets are narrow.
void ScreenPlaces::MoveTasks() {
  std::vector<ScreenCard*> moved;
  for (ScreenPlace place : {ScreenPlace::Left, ScreenPlace::Scores}) {
    EachCard(BoxOf(place), [&](ScreenCard& card) {
      if (card.place_ == ScreenPlace::Left && &HostOf(card).node() != card.node().parent()) moved.push_back(&card);
    });
  }
  for (ScreenCard* card : moved) {
    Sort(*card);
    QueltMotion::FadeIn(&card->node().Need<Group>());
  }
}

void ScreenPlaces::Sort(ScreenCard& card) {
  Node& host = HostOf(card).node();
  if (card.node().parent() != &host) {
    card.node().SetParent(&host, Keep::Local);
    if (phone_) {  // the new place may be larger than the last one
      for (QueltThemedText* words : card.node().AllBelow<QueltThemedText>()) words->Apply();
    }
  }
  constexpr float WidestLine = 460;  // there is more room beside one line than beside a whole card
  card.FitWords(DeviceManager::IsMobile() ? WidthOf(ScreenPlace::Left, size_) : WidestLine);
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

void ScreenPlaces::OnEnable() { ScreenPieces::Begins->Listen(this, &ScreenPlaces::Prepare); }
void ScreenPlaces::OnDisable() { ScreenPieces::Begins->Stop(this); }

void ScreenPlaces::Prepare() {
  Canvas& canvas = *node().Get<Canvas>();
  const bool plays = !(*Away)();
  for (Canvas* one : {&canvas, &NewsCanvas()})
    if (one->enabled() != plays) one->SetEnabled(plays);
  if (!plays) return;
  Layout::Update();
  size_ = canvas.node().Get<Box>()->size();
  phone_ = DeviceManager::IsMobile();
  narrow_ = size_.x < QueltUiScale::Narrow;
  MoveTasks();
  ChooseCards();
  KeepTaskOffWords();
  ArrangeScores();
  now_.size = size_;
  now_.phone = phone_;
  now_.floats = NewsFloat();
  if (asked_ == now_) return;
  asked_ = now_;
  AskForPlaces();
}

// Which cards may show now, as far as others matter.
void ScreenPlaces::ChooseCards() {
  now_.talk = now_.alone = false;
  EachCard(BoxOf(ScreenPlace::Conversation),
           [&](ScreenCard& card) { now_.talk = now_.talk || card.place_ == ScreenPlace::Conversation; });
  const ScreenCard* told = nullptr;  // two lines would fill half of a small screen: the newest stands alone
  EachCard(BoxOf(ScreenPlace::Conversation), [&](ScreenCard& card) {
    if (card.place_ == ScreenPlace::Narration && (!told || card.shownAt_ > told->shownAt_)) told = &card;
  });
  WordsInRoom::lineIsTold = told != nullptr;
  EachCard(BoxOf(ScreenPlace::Conversation), [&](ScreenCard& card) {
    const bool isTold = card.place_ == ScreenPlace::Narration;
    card.Want(!isTold || (!now_.talk && (!phone_ || told == &card)));
    if (card.IsSeen() && card.body().active()) RoomForWords::Cover(ClearOfCards::AreaOf(*card.body().Get<Box>()).top());
  });
  // How one walks can wait: whatever has just happened is read first.
  constexpr int Hint = 20;  // and higher ranks at the foot of the screen
  const bool covered = Talking() || (*WindowOpen)(), hasNews = ScreenMessage::AnySeen();
  EachCard(BoxOf(ScreenPlace::Bottom),
           [&](ScreenCard& card) { card.Want(!covered && !(hasNews && card.rank_ >= Hint)); });
  EachCard(BoxOf(ScreenPlace::Bag), [&](ScreenCard& card) { card.Want(!covered); });

  const ScreenCard* newest = nullptr;
  EachCard(BoxOf(ScreenPlace::Right), [&](ScreenCard& card) {
    if (card.place_ == ScreenPlace::RightAlone && (!newest || card.shownAt_ > newest->shownAt_)) newest = &card;
  });
  now_.alone = newest;
  EachCard(BoxOf(ScreenPlace::Right), [&](ScreenCard& card) { card.Want(!newest || newest == &card); });

  // Where there is no room beside a panel of the rail, only the first is left, as a pill above it.
  const bool squeezed = narrow_ && !phone_ && HasPanelAtLeft();
  const ScreenCard* first = nullptr;
  const auto choose = [&](ScreenCard& card) {
    if (!first) first = &card;
    card.Shorten(phone_ || squeezed);
    card.Want(!squeezed || first == &card);
  };
  EachCard(BoxOf(ScreenPlace::Scores), [&](ScreenCard& card) {
    if (card.place_ == ScreenPlace::Left) choose(card);
  });
  EachCard(BoxOf(ScreenPlace::Left), choose);
}

// What one reads in the room, or looks at, can't move, but the task can: it folds, and as a pill it stands beside
// words. It also folds at close work, once it has been read, and in each dialogue, on small screens whenever somebody
// speaks, until they have paused.
void ScreenPlaces::KeepTaskOffWords() {
  ScreenCard* task = nullptr;
  for (ScreenPlace place : {ScreenPlace::Scores, ScreenPlace::Left}) {
    EachCard(BoxOf(place), [&](ScreenCard& card) {
      if (card.place_ == ScreenPlace::Left && card.rank_ == 0 && card.summary_) task = &card;
    });
  }
  if (!task) return (void)(*taskPlaces = TaskPlaces());
  constexpr double Pause = 1.5;  // seconds
  auto& [open, bar, behindOpen, behindBar, toldAt, talks] = *taskPlaces;
  const Rect area = PixelArea(task->node(), task->node().Get<Box>()->rect());
  if (!task->IsShort())
    open = area;
  else if (task->node().parent() == &BoxOf(ScreenPlace::Scores).node())
    bar = area;
  if (phone_ ? WordsInRoom::AreSaid() : Talking()) toldAt = Clock::RealTime();
  const bool talked = std::exchange(talks, Clock::RealTime() < toldAt + Pause),
             comesBehind = behindOpen.HaveChanged(open) && behindOpen.AreRead(),
             folds = behindOpen.AreRead() || talks || task->isRead || WordsInRoom::IsCloseWork();
  if (comesBehind || (talks && !talked) || task->IsFolded() != folds) task->Fold(folds);
  behindBar.HaveChanged(bar);
}

bool ScreenPlaces::HasPanelAtLeft() const {
  return !ScreenPieces::IsFree(InPixels({BesideRail(), Top, 300, 200}), nullptr, ScreenRank::Panel);
}

float ScreenPlaces::BesideRail() { return QueltPhoneSize::IsPhone() ? 187 : DeviceManager::IsMobile() ? 128 : 96; }

// ---- where the places are

void ScreenPlaces::AskForPlaces() {
  constexpr float Far = 700;
  const float foot = phone_ ? 23 : 36, news = phone_ ? Top : UnderGains;
  const bool talk = now_.talk;
  Ask(ScreenPlace::Conversation, {.rank = ScreenRank::Talk,
                                  .spots = {{.corner = {0.5f, 0}, .inwards = {0, foot}, .aside = 300, .up = Far}},
                                  .covers = talk});
  // Exactly below the middle of the upper edge. Under fingers, where that is narrow, they may stand beside a card, and
  // on phones they never come down into the view.
  Ask(ScreenPlace::News, {.rank = ScreenRank::News,
                          .spots = {{.corner = {0.5f, 1},
                                     .inwards = {0, now_.floats ? 0 : news},
                                     .aside = phone_ ? 400.0f : 0.0f,
                                     .down = QueltPhoneSize::IsPhone() ? 120.0f : 300.0f}}});
  // Beside panels of the rail, but never far below the bars.
  Ask(ScreenPlace::Left,
      {.rank = ScreenRank::Task,
       .spots = {
           {.corner = {0, 1}, .inwards = {BesideRail(), Top}, .aside = narrow_ && !phone_ ? 0 : Far, .down = 180}}});
  // Below the map. A calculator without its lowest keys is worse than a covered map; beside the card of a lab thing,
  // one can count with what that shows.
  ScreenPiece right{.rank = now_.alone ? ScreenRank::Panel : ScreenRank::Score,
                    .spots = {{.corner = {1, 1}, .inwards = {22, Top}, .down = Far}},
                    .covers = now_.alone};
  if (now_.alone && !phone_) right.spots.push_back({.corner = {1, 1}, .inwards = {22, Top}, .aside = Far});
  Ask(ScreenPlace::Right, std::move(right));
  Ask(ScreenPlace::Bottom,
      {.rank = ScreenRank::Keys,
       .spots = {{.corner = {0.5f, 0}, .inwards = {0, phone_ ? foot : Edge}, .aside = 300, .up = 120}}});
  constexpr float AboveStick = 24;
  const float aboveRun = QueltPhoneSize::IsTablet() ? 320 : 246;
  const float bag = std::max(QueltPhoneSize::UnderThumbs(size_).y + AboveStick, aboveRun);
  if (phone_)
    Ask(ScreenPlace::Bag, {.rank = ScreenRank::Keys,
                           .spots = {{.corner = {1, 0}, .inwards = {177, bag}, .aside = 400, .up = 240}},
                           .isRound = true});
  ScreenPieces::Add(BoxOf(ScreenPlace::Scores), {.rank = ScreenRank::Standing});  // news stand below them
}

void ScreenPlaces::Ask(ScreenPlace place, ScreenPiece piece) {
  BoxOf(place).SetSize(0, WidthOf(place, size_));
  piece.forms = [this, place](std::vector<Vector2>& sizes) { Measure(place, sizes); };
  piece.take = [this, place](size_t dropped) { Take(place, dropped); };
  ScreenPieces::Add(BoxOf(place), std::move(piece));
}

// All cards of a place, then without the last one, and so on. What is said, and what belongs together, isn't parted.
void ScreenPlaces::Measure(ScreenPlace place, std::vector<Vector2>& sizes) const {
  Vector2 size;
  EachCard(BoxOf(place), [&](const ScreenCard& card) {
    if (!card.wanted_ || card.HasLeft()) return;
    Box& box = *card.node().Get<Box>();
    if (size.y > 0) size.y += BoxOf(place).node().Get<ColumnLayout>()->spacing();
    size = {std::max(size.x, box.width()), size.y + Layout::Preferred(box, 1)};
    sizes.push_back(size);
  });
  std::ranges::reverse(sizes);
  if (!sizes.empty() && place != ScreenPlace::Left && place != ScreenPlace::Right) sizes.resize(1);
}

void ScreenPlaces::Take(ScreenPlace place, size_t dropped) const {
  size_t shown = 0;
  EachCard(BoxOf(place), [&](const ScreenCard& card) { shown += card.wanted_ && !card.HasLeft(); });
  shown -= std::min(dropped, shown);
  EachCard(BoxOf(place), [&](ScreenCard& card) {
    if (card.HasLeft()) return;
    const bool shows = card.wanted_ && shown > 0;
    shown -= shows;
    card.GiveWay(!shows);
  });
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

Rect ScreenPlaces::InPixels(const Rect& area) const {
  const float unit = node().Get<Canvas>()->Scale();
  return {area.x * unit, Screen::Size().y - area.top() * unit, area.width * unit, area.height * unit};
}

// ---- scores

ScreenPlaces::Span ScreenPlaces::BetweenBars() {
  const ScreenPlaces& places = Ensure();
  const float unit = places.node().Get<Canvas>()->Scale(), width = places.node().Get<Box>()->width(),
              middle = Screen::Size().y - BarsMiddle * unit;
  Span free{BesideBars, width - BesideBars};
  const auto leave = [&](const Rect& bar) {
    if (bar.y > middle || bar.top() < middle) return;
    if (bar.center().x / unit < width / 2) {
      free.from = std::max(free.from, bar.right() / unit + BesideBars);
    } else {
      free.to = std::min(free.to, bar.x / unit - BesideBars);
    }
  };
  ScreenPieces::Each(ScreenRank::Panel, std::ref(leave));  // asked in each frame: nothing is copied
  return free;
}

// In the middle of the screen, if the bars at both sides leave room there, or beside the right one while they would lie
// on what hands work on, or on what somebody says. Phones show the task and one score.
void ScreenPlaces::ArrangeScores() {
  constexpr float LeastTask = 303;
  const float top = phone_ ? 21 : 36, middle = size_.x / 2;
  const auto [from, to] = BetweenBars();
  Box& row = BoxOf(ScreenPlace::Scores);
  const Spot& spot = SpotOf(ScreenPlace::Scores);
  const float growth = GrowthOf(ScreenPlace::Scores), room = std::max(to - from, 0.0f);
  float used = 0, score = 0;  // the second: of the one that may stand beside the task
  EachCard(row, [&](const ScreenCard& card) {
    if (card.place_ == ScreenPlace::Scores && score == 0)
      score = (Layout::Preferred(*card.body().Get<Box>(), 0) + spot.spacing) * growth;
  });
  size_t scores = 0;
  bool hasTask = false;
  EachCard(row, [&](ScreenCard& card) {
    const bool task = card.place_ == ScreenPlace::Left;
    hasTask |= task;
    if (task) card.FitWords((room < LeastTask + score ? room : room - score) / growth);
    const float own = Layout::Preferred(*(task ? card.node() : card.body()).Get<Box>(), 0), width = own * growth;
    if (!task) card.node().Need<LayoutSize>().SetMinWidth(own);  // the task's words give way
    const float least = task ? std::min(width, LeastTask) : width;
    const bool away = !task && (++scores > (phone_ ? 1 : MostScores) || std::min(used, LeastTask) + least > room);
    if (!away) used += width + spot.spacing * growth;
    card.GiveWay(away);
  });
  used = std::min(used - spot.spacing * growth, room);
  constexpr float High = 40;
  const float half = used / 2, last = std::max(to - half, from + half), free = std::clamp(middle, from + half, last);
  // They stay aside until the work is over: whoever looks up from it wouldn't want them to jump. What they only cross
  // while the view moves there doesn't count.
  constexpr double Still = 0.3;  // seconds
  const auto areaAt = [&](float at) { return InPixels({at - half, top, used, High * growth}); };
  const Rect area = areaAt(free);
  const bool liesOnWork = WordsInRoom::StandsFor() > Still && WordsInRoom::IsWorkUnder(area),
             liesOnTalk =
                 std::ranges::any_of(WordsInRoom::Said(), [&](const Rect& said) { return Overlap(said, area); });
  *leavesMiddle = liesOnTalk || (*leavesMiddle && (WordsInRoom::IsCloseWork() || Talking())) ||
                  (liesOnWork && WordsInRoom::IsCloseWork());
  const float centre = *leavesMiddle ? last : hasTask ? BesideWords({free, from + half, last}, areaAt) : free;
  row.SetSize(0, std::max(used, 0.0f) / growth).SetAnchoredPosition({centre - middle, -top});
}

float ScreenPlaces::FloatingNews() {
  float height = 0;
  if (thePlaces && thePlaces->NewsFloat()) {
    EachCard(thePlaces->BoxOf(ScreenPlace::News),
             [&](ScreenCard& card) { height = std::max(height, card.node().Get<Box>()->height()); });
  }
  return height;
}

bool ScreenPlaces::NewsHideWords() {
  constexpr Vector2 Usual{340, 110};
  const ScreenPlaces& places = Ensure();
  return WordsInRoom::LieUnder(places.InPixels({(places.size_.x - Usual.x) / 2, UnderGains, Usual.x, Usual.y}));
}

Rect ScreenPlaces::AreaOfShare(const Rect& share) {
  const Vector2 all = Ensure().node().Get<Box>()->size();
  return {share.x * all.x, (1 - share.top()) * all.y, share.width * all.x, share.height * all.y};
}

bool ScreenPlaces::IsFree(const Rect& area, ScreenPlace but) {
  const ScreenPlaces& places = Ensure();
  return ScreenPieces::IsFree(places.InPixels(area), but == ScreenPlace::Count ? nullptr : &places.BoxOf(but));
}

}  // namespace Quelt::UI
