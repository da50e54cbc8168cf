#include "app/interface/notices/ScreenPieces.h"

#include <algorithm>
#include <optional>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/notices/WordsInRoom.h"
#include "base/Only.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {

constexpr float Gap = 16;              // units between a piece that has moved aside, and what it gives way to
constexpr float LeastGap = 5;          // beside a piece that stands in its usual place
constexpr float NewsGap = 12;          // news and the card of the task would look like one plate with a crack
constexpr double Steady = 1;           // seconds for which a better place has to be free: nothing hops
constexpr float Pill = 60;             // units high, at most: what is higher is an open card
constexpr float RoundCorners = 0.14f;  // of the width of a round piece: what its corners leave free

// Where a piece stands: at one of its spots in one of its forms, so many pixels aside.
struct PiecePlace {
  size_t spot = 0, form = 0;
  Vector2 moved;
  bool IsLike(const PiecePlace& other, float pixels = 1) const {
    return spot == other.spot && form == other.form && (moved - other.moved).Length() < pixels;
  }
};

struct PieceEntry {
  Ref<Box> box;
  ScreenPiece piece;
  PiecePlace place, aim;  // the second: where it would rather stand
  Rect area;              // in pixels
  bool isThere = false, stands = false, waits = false, hidden = false;
  bool besideWords = false;  // of the room, which lay where it would have come
  WordsBehind behind;        // while it stands there
  double better = -1;        // since when there has been a better place
  uint32_t number = 0;       // those that came later have a higher one

  bool IsFixed() const { return piece.spots.empty(); }
  bool FoldsForWork() const { return piece.rank <= ScreenRank::Panel && !box->node().Get<StaysForWork>(); }
  bool ComesAndGoes() const {
    using enum ScreenRank;
    return piece.rank == News || piece.rank == Invitation || piece.rank == Toast;
  }
};

bool IsFlat(const Box& box) {
  const Canvas* canvas = Canvas::Of(box.node());
  return canvas && canvas->Root().kind() == Canvas::Kind::Overlay;
}

bool IsShown(const Box& box) {
  const Canvas* canvas = Canvas::Of(box.node());
  if (!canvas || !box.node().shown() || !canvas->enabled() || !canvas->Root().enabled()) return false;
  const Group::Sum group = Group::Of(box.node());
  return (group.alpha > 0 || group.blocksHits) && !Quiet::Hides(canvas->Root());
}

// Where it stands once it has come: a panel that rises into its place has it from the beginning.
Rect AreaOf(const Box& box) {
  const std::array<Vector3, 4> corners = box.Corners();
  const Rect now{corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
  const Vector2 way = (QueltMotion::GoalOf(box) - box.anchoredPosition()) * Canvas::Of(box.node())->Root().Scale();
  return {now.x + way.x, now.y + way.y, now.width, now.height};
}

Rect Core(const PieceEntry& entry, const Rect& area) {
  return entry.piece.isRound ? Grown(area, -RoundCorners * area.width) : area;
}

class Arrangement final : public Component {
 public:
  std::vector<PieceEntry> entries;  // by rank; in each, those that stay where they were put come first
  uint32_t count = 0;               // of all that ever came
  bool works = false;               // somebody works on the space itself

  static Arrangement& Ensure() {
    static Only<Arrangement> instance;
    if (!instance) instance = Scenes::Kept().Add("ScreenPieces").Add<Arrangement>();
    return *instance;
  }
  void OnEnable() override { Loop::Now().beforeCanvases.Listen(this, &Arrangement::GiveOut); }
  void OnDisable() override { Loop::Now().beforeCanvases.Stop(this); }

 private:
  void GiveOut();
  void FindFixed();
  void FindPlace(PieceEntry& entry);
  static bool HasComeBeforeWords(PieceEntry& entry);
  bool HasFolded(const PieceEntry& entry) const;
  bool Measure(const PieceEntry& entry);
  Rect AreaAt(const PieceEntry& entry, const PiecePlace& place) const;
  bool IsFree(const PieceEntry& entry, const PiecePlace& place) const;
  std::optional<PiecePlace> Best(const PieceEntry& entry);
  std::optional<PiecePlace> BestBeside(const PieceEntry& entry, const std::vector<Rect>& words);
  std::optional<PiecePlace> BesideWords(const PieceEntry& entry);
  std::optional<PiecePlace> OffHeads(const PieceEntry& entry, const PiecePlace& usual, bool stays);
  std::optional<PiecePlace> OffWords(const PieceEntry& entry, const PiecePlace& usual, bool stays);
  std::optional<PiecePlace> BestOverPanels(const PieceEntry& entry);
  std::optional<Vector2> Nearest(const PieceEntry& entry, const PiecePlace& from);
  void Put(PieceEntry& entry, const PiecePlace& place);
  void Cover(const PieceEntry& entry);
  bool IsUnderNewer(const PieceEntry& entry) const;

  float unit_ = 1;              // pixels, on the canvas of the piece that gets its place now
  std::vector<Vector2> sizes_;  // of its forms, in pixels
  std::vector<Rect> taken_;     // by those before it
  std::vector<float> across_, along_;
};

void Arrangement::GiveOut() {
  (*ScreenPieces::Begins)();
  Layout::Update();
  std::erase_if(entries, [](const PieceEntry& entry) { return !entry.box; });
  taken_.clear();
  FindFixed();
  for (PieceEntry& entry : entries) {
    if (!entry.IsFixed())
      FindPlace(entry);
    else if (entry.isThere && !entry.waits)
      taken_.push_back(entry.area);
  }
  for (PieceEntry& entry : entries) {
    if (std::exchange(entry.hidden, entry.waits) != entry.waits) entry.box->SetOffstage(entry.waits);
  }
}

void Arrangement::FindFixed() {
  works = RoomForWork::IsWanted();
  for (PieceEntry& entry : entries) {
    entry.waits = false;
    if (!entry.IsFixed()) continue;
    entry.isThere = IsFlat(*entry.box) && IsShown(*entry.box);
    if (entry.isThere) entry.area = Core(entry, AreaOf(*entry.box));
    entry.isThere = entry.isThere && entry.area.width > 1 && entry.area.height > 1;
    if (!entry.isThere || entry.piece.rank > ScreenRank::Panel) continue;
    entry.waits = works && entry.FoldsForWork();
  }
  for (const PieceEntry& entry : entries) {
    if (entry.IsFixed() && entry.isThere && !entry.waits && entry.piece.covers) Cover(entry);
  }
}

// What comes before it, and lies under it, waits.
void Arrangement::Cover(const PieceEntry& entry) {
  for (PieceEntry& other : entries) {
    if (&other == &entry) break;
    const bool hasPlace = other.isThere && (other.IsFixed() || (other.stands && !entry.IsFixed()));
    if (hasPlace && Overlap(other.area, entry.area)) other.waits = true;
  }
  std::erase_if(taken_, [&](const Rect& area) { return Overlap(area, entry.area); });
}

// Where there is no room for two that one has opened, the last one is seen.
bool Arrangement::IsUnderNewer(const PieceEntry& entry) const {
  const Rect area = Core(entry, AreaAt(entry, {}));
  return std::ranges::any_of(entries, [&](const PieceEntry& other) {
    return other.piece.rank == entry.piece.rank && other.IsFixed() && other.piece.covers && other.isThere &&
           !other.waits && other.number > entry.number && Overlap(other.area, area);
  });
}

void Arrangement::FindPlace(PieceEntry& entry) {
  const Box& box = *entry.box;
  entry.isThere = IsShown(box) && Measure(entry);
  if (!entry.isThere) {
    entry.stands = false;
    return;
  }
  if (!IsFlat(box)) return Put(entry, {});  // before the eyes of who wears a headset
  if (works && entry.FoldsForWork()) {
    entry.stands = false;
    entry.waits = true;
    return;
  }
  // What was covered has no place to keep: it comes back at once where there is room.
  const bool stays = entry.stands && !entry.hidden && entry.place.form < sizes_.size() && !HasComeBeforeWords(entry) &&
                     !HasFolded(entry);
  if (stays && entry.piece.isHeld && entry.piece.isHeld()) {
    Put(entry, entry.place);
    return taken_.push_back(entry.area);
  }
  std::optional<PiecePlace> best = Best(entry);
  if (best && entry.piece.rank == ScreenRank::Task) {
    constexpr float Still = 5;  // pixels
    best = OffWords(entry, *best, stays);
    if (!best->IsLike(entry.aim, Still)) {
      entry.aim = *best;
      // One still walks or looks around. A view that only sways would keep the card on what it is about.
      constexpr double Stands = 0.3;  // seconds
      if (WordsInRoom::StandsFor() < Stands || !WordsInRoom::IsTaskUnder(entry.area)) entry.better = -1;
    }
  }
  // What comes now leaves free what one reads in the room, and the heads of others, if there is room for that, too.
  // Then it stays there: it doesn't follow each turn of the head.
  if (!stays) {
    entry.behind = {};
    const auto beside = entry.ComesAndGoes() ? BesideWords(entry) : std::nullopt;
    entry.besideWords = beside && !(best && beside->IsLike(*best));
    if (beside) best = beside;
  } else if (entry.besideWords && IsFree(entry, entry.place)) {
    best = entry.place;
  }
  if (!stays || (best && best->IsLike(entry.place)) || !IsFree(entry, entry.place)) {
    entry.better = -1;
  } else {
    const double now = Clock::RealTime();
    if (entry.better < 0) entry.better = now;
    const bool isTask = entry.piece.rank == ScreenRank::Task;
    const bool hidesSpeech =
        isTask && std::ranges::any_of(WordsInRoom::Said(), [&](const Rect& said) { return Overlap(said, entry.area); });
    const double steady = isTask && WordsInRoom::IsTaskUnder(entry.area) ? Steady / 2 : Steady;  // before it folds
    if (!hidesSpeech && now - entry.better < steady) best = entry.place;
  }
  if (!best && (!entry.piece.covers || IsUnderNewer(entry))) {
    entry.stands = false;
    entry.waits = true;
    return;
  }
  const bool covers = !best;
  if (covers) best = BestOverPanels(entry);
  Put(entry, best.value_or(PiecePlace()));
  if (covers) Cover(entry);
  taken_.push_back(entry.area);
}

// Somebody has turned to what one reads in the room while news stood there: they move aside, once. Nothing moves that
// one may be about to press.
bool Arrangement::HasComeBeforeWords(PieceEntry& entry) {
  return entry.piece.rank == ScreenRank::News && !entry.besideWords && entry.behind.HaveChanged(entry.area) &&
         entry.behind.AreRead();
}

// The task folds as it lies on words. As a pill it goes straight to where it hides none.
bool Arrangement::HasFolded(const PieceEntry& entry) const {
  return entry.piece.rank == ScreenRank::Task && entry.area.height > Pill * unit_ && sizes_[0].y <= Pill * unit_;
}

bool Arrangement::Measure(const PieceEntry& entry) {
  const Box& box = *entry.box;
  unit_ = Canvas::Of(box.node())->Root().Scale();
  sizes_.clear();
  if (entry.piece.forms)
    entry.piece.forms(sizes_);
  else
    sizes_.push_back(box.size());
  for (Vector2& size : sizes_) size = size * (unit_ * box.node().localScale().x);
  return !sizes_.empty() && sizes_[0].x > 1 && sizes_[0].y > 1;
}

Rect Arrangement::AreaAt(const PieceEntry& entry, const PiecePlace& place) const {
  const ScreenSpot& spot = entry.piece.spots[std::min(place.spot, entry.piece.spots.size() - 1)];
  const Vector2 size = sizes_[place.form], room = Screen::Size() - size;
  const float right = spot.corner.x > 0.5f ? -1 : 1, up = spot.corner.y > 0.5f ? -1 : 1;
  return {spot.corner.x * room.x + right * spot.inwards.x * unit_ + place.moved.x,
          spot.corner.y * room.y + up * spot.inwards.y * unit_ + place.moved.y, size.x, size.y};
}

bool Arrangement::IsFree(const PieceEntry& entry, const PiecePlace& place) const {
  const float gap = entry.piece.rank == ScreenRank::News ? NewsGap : LeastGap;
  const Rect area = AreaAt(entry, place), core = Grown(Core(entry, area), gap * unit_);
  const Vector2 screen = Screen::Size();
  return area.x > -1 && area.y > -1 && area.right() < screen.x + 1 && area.top() < screen.y + 1 &&
         std::ranges::none_of(taken_, [&](const Rect& taken) { return Overlap(taken, core); });
}

std::optional<PiecePlace> Arrangement::Best(const PieceEntry& entry) {
  for (size_t form = 0; form < sizes_.size(); ++form) {
    for (size_t spot = 0; spot < entry.piece.spots.size(); ++spot) {
      if (const auto moved = Nearest(entry, {spot, form, {}})) return PiecePlace{spot, form, *moved};
    }
  }
  return std::nullopt;
}

std::optional<PiecePlace> Arrangement::BestBeside(const PieceEntry& entry, const std::vector<Rect>& words) {
  if (words.empty()) return std::nullopt;
  const size_t pieces = taken_.size();
  taken_.insert(taken_.end(), words.begin(), words.end());
  const std::optional<PiecePlace> best = Best(entry);
  taken_.resize(pieces);
  return best;
}

std::optional<PiecePlace> Arrangement::BesideWords(const PieceEntry& entry) {
  std::vector<Rect> all = WordsInRoom::Now();
  const size_t words = all.size();
  std::ranges::copy_if(WordsInRoom::Heads(), std::back_inserter(all),
                       [](const Rect& head) { return head != WordsInRoom::OwnHead(); });
  if (const std::optional<PiecePlace> best = BestBeside(entry, all)) return best;
  all.resize(words);
  return BestBeside(entry, all);
}

// Hair alone isn't missed: then the card stays at the side, off the way ahead. What it speaks of is. Where it has to
// go, it lies on no sign either, if there is such a place.
std::optional<PiecePlace> Arrangement::OffHeads(const PieceEntry& entry, const PiecePlace& usual, bool stays) {
  constexpr float Hair = 0.3f;  // of a head
  const std::vector<Rect>& heads = WordsInRoom::Heads();
  const auto hides = [&](const PiecePlace& place) {
    const Rect area = AreaAt(entry, place);
    return WordsInRoom::IsTaskUnder(area) || std::ranges::any_of(heads, [&](const Rect& head) {
             const Rect common = Common(head, area);
             return common.width * common.height > Hair * head.width * head.height;
           });
  };
  if (!hides(usual)) return usual;
  if (stays && IsFree(entry, entry.place) && !hides(entry.place)) return entry.place;
  std::vector<Rect> all = heads;
  all.insert(all.end(), WordsInRoom::Task().begin(), WordsInRoom::Task().end());
  const size_t most = all.size();
  all.insert(all.end(), WordsInRoom::Signs().begin(), WordsInRoom::Signs().end());
  std::optional<PiecePlace> beside = BestBeside(entry, all);
  all.resize(most);
  if (!beside) beside = BestBeside(entry, all);
  if (!beside) beside = BestBeside(entry, WordsInRoom::Task());
  return beside ? beside : usual;
}

// The task as a pill makes way for what one reads in the room; an open card folds first, and stands beside heads. It
// stays where it has gone as long as one reads, though the words move a little with the view.
std::optional<PiecePlace> Arrangement::OffWords(const PieceEntry& entry, const PiecePlace& usual, bool stays) {
  if (sizes_[usual.form].y > Pill * unit_) return OffHeads(entry, usual, stays);
  const auto hides = [&](const PiecePlace& place) {
    return WordsInRoom::AreCutBy(AreaAt(entry, place)) || WordsInRoom::IsTaskUnder(AreaAt(entry, place));
  };
  if (!hides(usual)) return usual;
  if (stays && IsFree(entry, entry.place) && !hides(entry.place)) return entry.place;
  std::vector<Rect> all = WordsInRoom::Now();
  all.insert(all.end(), WordsInRoom::Task().begin(), WordsInRoom::Task().end());
  const std::optional<PiecePlace> beside = BestBeside(entry, all);
  return beside ? beside : usual;
}

// Where all is full, what the player has opened waits, and tools do: not the bars, the sticks, or what somebody says.
std::optional<PiecePlace> Arrangement::BestOverPanels(const PieceEntry& entry) {
  std::vector<Rect> others;
  for (const PieceEntry& other : entries) {
    if (&other == &entry) break;
    const bool hasPlace = other.isThere && !other.waits && (other.IsFixed() || other.stands),
               isTool = other.piece.rank == ScreenRank::Stick && !other.piece.isHeld;
    if (hasPlace && !isTool && other.piece.rank != ScreenRank::Panel) others.push_back(other.area);
  }
  taken_.swap(others);
  const std::optional<PiecePlace> best = Best(entry);
  taken_.swap(others);
  return best;
}

// The nearest place that is free stands level with the spot, or beside something that is in the way.
std::optional<Vector2> Arrangement::Nearest(const PieceEntry& entry, const PiecePlace& from) {
  if (IsFree(entry, from)) return Vector2();
  const ScreenSpot& spot = entry.piece.spots[from.spot];
  const float left = spot.corner.x > 0 ? spot.aside * unit_ : 0, right = spot.corner.x < 1 ? spot.aside * unit_ : 0,
              gap = Gap * unit_;
  const Rect core = Core(entry, AreaAt(entry, from));
  across_.assign(1, 0);
  along_.assign(1, 0);
  const auto add = [](std::vector<float>& ways, float way, float least, float most) {
    if (way >= least && way <= most) ways.push_back(way);
  };
  for (const Rect& taken : taken_) {
    add(across_, taken.right() + gap - core.x, -left, right);
    add(across_, taken.x - gap - core.right(), -left, right);
    add(along_, taken.top() + gap - core.y, -spot.down * unit_, spot.up * unit_);
    add(along_, taken.y - gap - core.top(), -spot.down * unit_, spot.up * unit_);
  }
  std::optional<Vector2> best;
  float least = 1e9f;
  for (const float x : across_) {
    for (const float y : along_) {
      const float way = std::abs(x) + std::abs(y);
      if (way >= least || !IsFree(entry, {from.spot, from.form, {x, y}})) continue;
      least = way;
      best = {x, y};
    }
  }
  return best;
}

void Arrangement::Put(PieceEntry& entry, const PiecePlace& place) {
  const ScreenSpot& spot = entry.piece.spots[std::min(place.spot, entry.piece.spots.size() - 1)];
  const Vector2 from{spot.corner.x > 0.5f ? -spot.inwards.x : spot.inwards.x,
                     spot.corner.y > 0.5f ? -spot.inwards.y : spot.inwards.y};
  Box& box = *entry.box;
  const bool fades = entry.piece.rank == ScreenRank::Task || entry.piece.rank == ScreenRank::News;
  if (fades && entry.stands && !place.IsLike(entry.place)) QueltMotion::FadeIn(&box.node().Need<Group>());
  if (box.pivot() != spot.corner || box.anchorMin() != spot.corner) box.SetAnchors(spot.corner).SetPivot(spot.corner);
  if (const Vector2 at = from + place.moved / unit_; box.anchoredPosition() != at) box.SetAnchoredPosition(at);
  if (entry.piece.take) entry.piece.take(place.form);
  entry.place = place;
  entry.area = Core(entry, AreaAt(entry, place));
  entry.stands = true;
}

}  // namespace

void ScreenPieces::Add(Box& box, ScreenPiece piece) {
  Arrangement& all = Arrangement::Ensure();
  std::vector<PieceEntry>& entries = all.entries;
  std::erase_if(entries, [](const PieceEntry& entry) { return !entry.box; });
  PieceEntry added{.box = box};
  if (const auto old = std::ranges::find(entries, &box, [](const PieceEntry& entry) { return entry.box.Get(); });
      old != entries.end()) {
    added = std::move(*old);
    entries.erase(old);
  }
  added.stands = added.stands && !piece.spots.empty() && !added.IsFixed();
  added.piece = std::move(piece);
  added.number = ++all.count;
  const auto turn = [](const PieceEntry& entry) { return std::pair(entry.piece.rank, !entry.IsFixed()); };
  entries.insert(std::ranges::upper_bound(entries, turn(added), {}, turn), std::move(added));
}

bool ScreenPieces::Has(const Node& node) {
  return std::ranges::any_of(Arrangement::Ensure().entries,
                             [&](const PieceEntry& entry) { return entry.box && node.IsBelow(entry.box->node()); });
}

bool ScreenPieces::Waits(const Box& box) {
  return std::ranges::any_of(Arrangement::Ensure().entries,
                             [&](const PieceEntry& entry) { return entry.box == &box && entry.waits; });
}

bool ScreenPieces::IsFree(const Rect& area, const Box* but, ScreenRank last) {
  return std::ranges::none_of(Arrangement::Ensure().entries, [&](const PieceEntry& entry) {
    if (!entry.box || entry.box == but || entry.piece.rank > last || entry.waits || !IsShown(*entry.box)) return false;
    if (!entry.IsFixed()) return entry.stands && IsFlat(*entry.box) && Overlap(entry.area, area);
    return IsFlat(*entry.box) && Overlap(Core(entry, AreaOf(*entry.box)), area);
  });
}

void ScreenPieces::Each(ScreenRank last, const std::function<void(const Rect& area)>& tell) {
  for (const PieceEntry& entry : Arrangement::Ensure().entries) {
    if (!entry.box || entry.piece.rank > last || entry.waits || !IsShown(*entry.box) || !IsFlat(*entry.box)) continue;
    if (entry.IsFixed())
      tell(Core(entry, AreaOf(*entry.box)));
    else if (entry.stands)
      tell(entry.area);
  }
}

}  // namespace Quelt::UI
