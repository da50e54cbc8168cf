/*
 * Keeps the strokes of one board in three layers: room_ has the finished ones in the room's order,
 * posted_ one's own that wait to be told back, and open_ the unfinished ones. What the person here
 * does takes effect at once; if it will be told back, posted_, undone_ or clears_ notes it, and
 * the room's answer settles the note. Between BeginReplay and EndReplay, finished strokes gather
 * in replay_, which then takes the place of room_.
 */
#include "app/classroom/strokes/WhiteboardHistory.h"

namespace Quelt::Whiteboard {

namespace {

// The sizes come first, as std::equal reads as many points of longer as shorter has.
bool IsPrefix(const std::vector<uint32_t>& shorter, const std::vector<uint32_t>& longer) {
  return shorter.size() <= longer.size() && std::equal(shorter.begin(), shorter.end(), longer.begin());
}

Area AreaOf(std::span<const WhiteboardHistory::Line> lines) {
  Area all;
  for (const WhiteboardHistory::Line& line : lines) all.Add(line.area);
  return all;
}

// Answers the area of what it removed; the rest keeps its order. The predicate is asked once for
// each line, so it may have side effects, as in Room::Remove.
template <class F>
Area RemoveLines(std::vector<WhiteboardHistory::Line>& from, F which) {
  Area removed;
  std::erase_if(from, [&](const WhiteboardHistory::Line& line) {
    if (!which(*line.stroke)) return false;
    removed.Add(line.area);
    return true;
  });
  return removed;
}

}  // namespace

// ---- what the room has

bool WhiteboardHistory::Room::Add(const Line& line) {
  // lines and known hold the same keys, so a second stroke with a known key changes neither.
  if (!known.insert(line.stroke->Key()).second) return false;
  lines.push_back(line);
  return true;
}

Area WhiteboardHistory::Room::Remove(int32_t author, int32_t group) {
  return RemoveLines(lines, [&](const WhiteboardStroke& stroke) {
    if (stroke.Author != author || stroke.Group != group) return false;
    known.erase(stroke.Key());
    return true;
  });
}

Area WhiteboardHistory::Room::Clear() {
  const Area all = AreaOf(lines);
  lines.clear();
  known.clear();
  return all;
}

void WhiteboardHistory::SetSides(float across, float up) {
  if (across_ == across && up_ == up) return;
  across_ = across;
  up_ = up;
  for (std::vector<Line>* lines : {&room_.lines, &posted_}) {
    for (Line& line : *lines) line = Place(line.stroke);
  }
}

bool WhiteboardHistory::Holds(int64_t key) const {
  return Knows(key) || open_.contains(key) ||
         std::ranges::any_of(posted_, [key](const Line& line) { return line.stroke->Key() == key; });
}

// Posted strokes lie above those of the room, so they are searched first, and both lists from
// their newest end.
std::optional<WhiteboardHistory::Group> WhiteboardHistory::LastGroupOf(const std::vector<int32_t>& authors) const {
  for (const std::vector<Line>* lines : {&posted_, &room_.lines}) {
    for (auto line = lines->rbegin(); line != lines->rend(); ++line) {
      const WhiteboardStroke& stroke = *line->stroke;
      if (std::ranges::count(authors, stroke.Author)) return Group{stroke.Author, stroke.Group};
    }
  }
  return std::nullopt;
}

// ---- what the person here does

void WhiteboardHistory::CommitLocal(const Own<WhiteboardStroke>& stroke, bool told) {
  open_.erase(stroke->Key());
  if (told) {
    posted_.push_back(Place(stroke));
  } else {
    room_.Add(Place(stroke));
  }
}

Area WhiteboardHistory::UndoLocal(int32_t author, int32_t group, bool told) {
  // The group's number stands where a key has the stroke's. Two undos of one group leave two
  // notes, and RemoveGroup takes one at a time.
  if (told) undone_.insert(WhiteboardStroke::MakeKey(author, group));
  Area again = room_.Remove(author, group);
  again.Add(
      RemovePosted([&](const WhiteboardStroke& stroke) { return stroke.Author == author && stroke.Group == group; }));
  return again;
}

template <class F>
Area WhiteboardHistory::RemovePosted(F which) {
  // The first postedBefore_ lines were posted before the replay. The count has to be corrected
  // before they move: with 3 of them, removing the lines at 1 and 4 leaves 2.
  const auto old = std::span(posted_).first(postedBefore_);
  postedBefore_ -=
      static_cast<size_t>(std::ranges::count_if(old, [&](const Line& line) { return which(*line.stroke); }));
  return RemoveLines(posted_, which);
}

Area WhiteboardHistory::ClearLocal(bool told) {
  clears_ += told;
  Area again = room_.Clear();
  again.Add(AreaOf(posted_));
  posted_.clear();
  postedBefore_ = 0;
  return again;
}

// ---- what the room tells

WhiteboardHistory::Taken WhiteboardHistory::CommitRemote(const Own<WhiteboardStroke>& stroke) {
  const int64_t key = stroke->Key();
  if (replay_) {
    replay_->Add(Place(stroke));
    return {};
  }
  // The person here has cleared it away already, and with it what they saw of it while it was drawn.
  if (clears_ > 0 || undone_.contains(WhiteboardStroke::MakeKey(stroke->Author, stroke->Group)))
    return {.again = DropOpen(key)};
  if (Knows(key)) return {};
  if (const auto own = std::ranges::find(posted_, key, [](const Line& line) { return line.stroke->Key(); });
      own != posted_.end()) {
    // Told back, the line joins the room's order with the area it had. It is copied before the
    // erasure, which invalidates own.
    room_.Add(*own);
    posted_.erase(own);
    return {};
  }
  Taken taken{.isNew = true};
  if (const auto copy = open_.find(key); copy != open_.end()) {
    const WhiteboardStroke& seen = *copy->second;
    // If the finished stroke merely goes on from {a, b} to {a, b, c}, what was drawn still fits.
    // With points missing or different, the copy's area must be painted again.
    if (seen.Offset || seen.Broken || !IsPrefix(seen.Points, stroke->Points)) taken.again = seen.Covers(across_, up_);
    open_.erase(copy);
  }
  room_.Add(Place(stroke));
  return taken;
}

Own<WhiteboardStroke> WhiteboardHistory::ApplyLive(int32_t author, const WhiteboardLiveHeader& header,
                                                   const std::vector<uint32_t>& points) {
  const int64_t key = WhiteboardStroke::MakeKey(author, header.Id);
  if (points.empty() || Knows(key) || (replay_ && replay_->known.contains(key))) return nullptr;
  if (!open_.contains(key) &&
      std::ranges::count(open_, author, [](const auto& one) { return one.second->Author; }) >= MostOpenOfOne)
    return nullptr;
  Own<WhiteboardStroke>& copy = open_[key];
  if (!copy) {
    copy = Make<WhiteboardStroke>();
    copy->Author = author;
    copy->Id = header.Id;
    copy->Group = header.Group;
    copy->Color = header.Color;
    copy->Width = header.Width;
    copy->Erase = header.Erase;
    copy->Offset = header.First;
  }
  if (copy->Broken) return nullptr;
  // How many points of the piece are here already. With 10 points from 0 on, a piece of 5 that
  // begins at 8 gives 2, so its last 3 are added; one that begins at 12 gives -2, a gap.
  const auto had = copy->Offset + static_cast<int64_t>(copy->Points.size()) - header.First;
  const bool endless = copy->Points.size() + points.size() > WhiteboardCodec::MaxPointsAccepted;
  if (had < 0 || endless) {  // points between them were missed
    copy->Broken = true;
    return nullptr;
  }
  if (had >= static_cast<int64_t>(points.size())) return nullptr;
  copy->Points.insert(copy->Points.end(), points.begin() + had, points.end());
  return copy;
}

Area WhiteboardHistory::DropOpen(int64_t key) {
  const auto copy = open_.find(key);
  if (copy == open_.end()) return {};
  const Area again = copy->second->Covers(across_, up_);
  open_.erase(copy);
  return again;
}

Area WhiteboardHistory::Cancel(int32_t author, int32_t id) {
  const int64_t key = WhiteboardStroke::MakeKey(author, id);
  Area again = RemovePosted([&](const WhiteboardStroke& stroke) { return stroke.Key() == key; });
  again.Add(DropOpen(key));
  return again;
}

Area WhiteboardHistory::RemoveGroup(int32_t author, int32_t group, bool own) {
  if (own) {
    // Erasing by iterator takes a single note; erasing by key would take those of every undo of
    // this group.
    if (const auto undone = undone_.find(WhiteboardStroke::MakeKey(author, group)); undone != undone_.end())
      undone_.erase(undone);
  }
  // A replay in progress has to lose the group too, or it would return at the end. The answer
  // counts only what room_ had.
  if (replay_) replay_->Remove(author, group);
  return room_.Remove(author, group);
}

Area WhiteboardHistory::ClearCommitted(bool own) {
  if (own && clears_ > 0) --clears_;
  if (replay_) replay_->Clear();
  return room_.Clear();
}

Area WhiteboardHistory::DropOpenOf(int32_t author) {
  Area again;
  std::erase_if(open_, [&](const auto& one) {
    if (one.second->Author != author) return false;
    again.Add(one.second->Covers(across_, up_));
    return true;
  });
  return again;
}

// ---- after a dropped line

void WhiteboardHistory::BeginReplay() {
  // An unfinished earlier replay is thrown away. The notes start anew, so they hold only what
  // happens until EndReplay, which applies them to the new list.
  replay_.emplace();
  postedBefore_ = posted_.size();
  undone_.clear();
  clears_ = 0;
}

Area WhiteboardHistory::EndReplay(int32_t me) {
  if (!replay_) return {};
  Room now = std::move(*replay_);
  replay_.reset();
  // Our own undone and cleared strokes come after all this.
  if (clears_ > 0) now.Clear();
  // The lower half of the key is the group, so MakeKey(7, 3) gives 3 again.
  for (int64_t group : undone_) now.Remove(me, static_cast<int32_t>(group));
  const std::vector<Line>& before = room_.lines;
  size_t same = 0;
  // The common beginning needs no painting. From A, B, C to A, B, D, same ends at 2, and the areas
  // of D and C are answered.
  while (same < now.lines.size() && same < before.size() &&
         now.lines[same].stroke->Key() == before[same].stroke->Key()) {
    now.lines[same] = before[same];
    ++same;
  }
  Area again = AreaOf(std::span(now.lines).subspan(same));
  again.Add(AreaOf(std::span(before).subspan(same)));
  // before looks into room_, so this comes after its last use.
  room_ = std::move(now);
  // One's own strokes of before are among them, or somebody has removed them.
  const std::span<const Line> old = std::span(posted_).first(std::exchange(postedBefore_, 0));
  again.Add(AreaOf(old));
  posted_.erase(posted_.begin(), posted_.begin() + static_cast<std::ptrdiff_t>(old.size()));
  // Nobody knows how strokes went on that others were drawing: their next piece tells.
  std::erase_if(open_, [&](const auto& one) {
    if (one.second->Author == me) return false;
    again.Add(one.second->Covers(across_, up_));
    return true;
  });
  return again;
}

Area WhiteboardHistory::Adopt(const WhiteboardHistory& earlier) {
  Area added;
  // Only finished strokes are taken over, measured for this board's sides; keys that are here
  // already are skipped.
  for (const Line& line : earlier.room_.lines) {
    const Line placed = Place(line.stroke);
    if (room_.Add(placed)) added.Add(placed.area);
  }
  return added;
}

void WhiteboardHistory::Reset() {
  room_ = {};
  posted_.clear();
  open_.clear();
  undone_.clear();
  clears_ = 0;
  replay_.reset();
  postedBefore_ = 0;
}

}  // namespace Quelt::Whiteboard
