#pragma once
#include "app/activity/paths/PathGeometry.h"
#include "app/space/elements/PlacedFeature.h"
#include "app/space/elements/QueltRecords.h"

class LineRenderer;

namespace Quelt::Creator {

class QueltPoint;

struct StopDef {
  std::optional<std::string> point;       // the stop is wherever this point is
  std::optional<std::vector<float>> pos;  // or here
  float wait = 0;                         // seconds
  std::optional<Json> face;               // "point", {"towards": a thing} or {"angle": degrees}; else it looks on
  std::optional<std::string> anim;        // while it waits
  float pace = 1;                         // from here to the next
  FIELDS(UnlessNull(point), UnlessNull(pos), wait, UnlessNull(face), UnlessNull(anim), pace)

  static constexpr const char *FaceKeep = "keep", *FacePoint = "point", *FaceTowards = "towards", *FaceAngle = "angle";
  const char* FaceKind() const;
  bool Linked() const { return point && !point->empty(); }
  Vector3 Own() const;
  void SetOwn(Vector3 place);
};

struct PathBlock {
  static constexpr const char *Straight = "straight", *Smooth = "smooth";
  static constexpr const char *Once = "once", *Loop = "loop", *BackAndForth = "pingpong";
  std::string name, group, shape = Smooth, repeat = Once;
  std::vector<StopDef> stops;
  FIELDS(name, group, shape, repeat, stops)
};

// A way through the space, from stop to stop. Its makers see it, in play it is only felt.
class QueltPath final : public PlacedMarker<QueltPath, PathBlock> {
 public:
  static constexpr const char* Kind = "path";
  static std::vector<QueltPath*> Present() { return QueltRecords::All<QueltPath>(Kind); }

  const std::optional<PathLine>& Line() const { return line_; }  // none with fewer than two stops
  float Length() const { return line_ ? line_->Length() : 0; }
  Vector3 PositionAt(float along) const { return line_ ? line_->PositionAt(along) : node().position(); }
  std::vector<Vector3> StopPositions() const;
  static Vector3 PositionOf(const StopDef& stop);
  float FaceAngle(const StopDef& stop) const;  // MoveState::NoFace: it looks on
  void Rebuild();                              // its stops are elsewhere
  void FollowFirstStop();                      // after a change that was made here
  int highlighted() const { return highlighted_; }
  void Highlight(int stop);  // -1: none

  void OnBlock() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  void Show(bool editing);
  void Draw(bool selected);
  void DrawStop(size_t index, Vector3 place, Color colour);
  std::optional<PathLine> line_;
  Ref<Node> drawing_;
  std::optional<bool> editing_;
  std::optional<bool> drawnSelected_;  // none: it must be drawn again
  int highlighted_ = -1;
  bool here_ = false;
};

// Those of this space.
class QueltPaths {
 public:
  static std::vector<QueltPath*> All() { return QueltPath::Present(); }
  static QueltPath* Get(std::string_view nameOrId) { return QueltPath::Get(nameOrId); }
  static void PointMoved(const QueltPoint& point);  // the paths that stop there follow it
  static std::vector<std::string> UsedBy(const QueltPoint& point);
  // Other features tell here what they use a point for: words, or nothing.
  static inline PerRun<std::vector<std::string (*)(const QueltPoint&)>> usedByMore;

  static inline PerRun<Event<>> Changed;
  static inline PerRun<int> Version;  // rises with each change
  static void Tell();
  static void Boot();
};

}  // namespace Quelt::Creator
