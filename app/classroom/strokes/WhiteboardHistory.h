#pragma once
#include <map>
#include <optional>
#include <set>
#include <unordered_set>

#include "app/classroom/strokes/WhiteboardCodec.h"

namespace Quelt::Whiteboard {

// The strokes on one board: finished strokes in the order in which the room has them, above them one's own that the
// room hasn't told back yet, and those that are still being drawn. Where it answers an area, that has to be painted
// again.
class WhiteboardHistory {
 public:
  static constexpr int MostOpenOfOne = 8;  // nobody draws more at once
  struct Line {
    Own<WhiteboardStroke> stroke;
    Area area;
  };

  void SetSides(float across, float up);  // of the board, the longer one being 1

  const std::vector<Line>& Committed() const { return room_.lines; }
  const std::vector<Line>& Posted() const { return posted_; }
  const std::map<int64_t, Own<WhiteboardStroke>>& Open() const { return open_; }
  bool IsEmpty() const { return room_.lines.empty() && posted_.empty() && open_.empty(); }
  bool Knows(int64_t key) const { return room_.known.contains(key); }  // that it is finished
  bool Holds(int64_t key) const;                                       // at all
  struct Group {
    int32_t author, number;
  };
  std::optional<Group> LastGroupOf(const std::vector<int32_t>& authors) const;  // any of them

  // ---- what the person here does. `told`: the room tells it back in its order.
  void BeginLocal(const Own<WhiteboardStroke>& stroke) { open_[stroke->Key()] = stroke; }
  void CommitLocal(const Own<WhiteboardStroke>& stroke, bool told);
  Area UndoLocal(int32_t author, int32_t group, bool told);
  Area ClearLocal(bool told);

  // ---- what the room tells
  struct Taken {
    bool isNew = false;
    Area again;  // that of a copy from which the finished stroke differs
  };
  Taken CommitRemote(const Own<WhiteboardStroke>& stroke);
  // Answers the stroke if it has grown, as somebody else is drawing it.
  Own<WhiteboardStroke> ApplyLive(int32_t author, const WhiteboardLiveHeader& header,
                                  const std::vector<uint32_t>& points);
  Area Cancel(int32_t author, int32_t id);  // also one's own for which the room has no place
  Area RemoveGroup(int32_t author, int32_t group, bool own = false);
  Area ClearCommitted(bool own = false);
  Area DropOpenOf(int32_t author);

  // ---- after a dropped line the room tells everything again, and then what it hadn't heard of yet. Until it has done
  // so, all stays as it was.
  void BeginReplay();
  Area EndReplay(int32_t me);

  Area Adopt(const WhiteboardHistory& earlier);
  void Reset();

 private:
  struct Room {  // the finished strokes in its order
    std::vector<Line> lines;
    std::unordered_set<int64_t> known;
    bool Add(const Line& line);
    Area Remove(int32_t author, int32_t group);
    Area Clear();
  };
  template <class F>
  Area RemovePosted(F which);
  Area DropOpen(int64_t key);
  Line Place(const Own<WhiteboardStroke>& stroke) const { return {stroke, stroke->Covers(across_, up_)}; }

  float across_ = 1, up_ = 1;
  Room room_;
  std::vector<Line> posted_;
  std::map<int64_t, Own<WhiteboardStroke>> open_;
  std::multiset<int64_t> undone_;  // one's own groups: what the room still tells of them has gone
  int clears_ = 0;                 // one's own that it will tell back: what comes before has gone
  std::optional<Room> replay_;
  size_t postedBefore_ = 0;  // the replay
};

}  // namespace Quelt::Whiteboard
