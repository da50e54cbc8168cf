#pragma once
#include "app/activity/paths/QueltPath.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/editing/marks/EditPointerClaims.h"
#include "base/Only.h"

namespace Quelt::UI {
class RoomForWork;
}

namespace Quelt::Creator {

// Lays out the stops of a path in the space itself: by clicks on the floor, by walking along it, or from point to
// point. In each of these a stop can be opened and dragged, and one can be put between two others.
class QueltPathDrawer final : public Component, public Editing::IEditPointerClaim {
 public:
  static constexpr int Order = -10;  // hears Escape before the editor, which would deselect the path
  enum class Mode : uint8_t { Click, Record, Chain };
  static void Begin(QueltPath& path, Mode mode);
  static void End();  // what was recorded is kept
  static bool Active() { return instance_.Get() != nullptr; }

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;
  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;

 private:
  struct Recording {
    std::vector<Vector3> places;
    Vector3 lastSeen;
    double started = 0, stillSince = 0;
    bool paused = false;
    void Add(Vector3 place, double now) {
      places.push_back(place);
      stillSince = now + 60;  // one who goes on standing there is noted once
    }
  };
  void BuildBar();
  void BuildRecordCard();
  void SetMode(Mode mode);
  void LetWalk(bool on);
  void Finish();

  void Hover();
  void ShowTip(Vector2 pointer, bool overUi);
  std::optional<size_t> StopUnder(Vector2 point) const;
  QueltPoint* PointUnder(Vector2 point) const;
  void FindInsert(Vector2 point);
  void ShowGhost(std::vector<Vector3> places);

  void Tap(Vector2 point);
  void AddStop(StopDef stop);
  void SavePath(const PathBlock& block);

  void Record();
  void TogglePause();
  void SayPause();
  void KeepRecording();

  static inline Only<QueltPathDrawer> instance_;
  Ref<QueltPath> path_;
  Mode mode_ = Mode::Click;
  Ref<Canvas> canvas_;
  std::array<Ref<QueltButton>, 3> modes_;
  Ref<Box> card_;
  Ref<UI::RoomForWork> room_;
  Ref<Label> tip_, figures_;
  Ref<QueltButton> pause_, done_;
  Ref<LineRenderer> ghost_;
  Ref<Node> plus_;
  struct Insert {
    size_t after;
    Vector3 place;
  };
  std::optional<Insert> insert_;
  struct Press {
    Vector2 from, at;
    std::optional<size_t> stop;
    std::optional<Insert> insert;
  };
  std::optional<Press> press_;
  Recording recording_;
  bool flew_ = false;  // before one recorded
};

}  // namespace Quelt::Creator
