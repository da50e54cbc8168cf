#pragma once
#include "app/making/editing/EditCameraDriver.h"
#include "app/making/topview/TopClaim.h"
#include "base/Only.h"

class QueltEditPresenter;
class TopViewBar;

// The space as a map while it is edited: seen from above without perspective, and cut open at a chosen height. What is
// dragged there keeps its height. The keys T, Q and E, the wheel, two fingers and a bar of its own control it.
class QueltTopView final : public Component {
 public:
  static constexpr float DefaultCut = 2.6f, LowestCut = 0.3f, HighestCut = 30,
                         CutStep = 0.25f;                         // metres over the floor
  static constexpr float NearestHalf = 1.5f, FurthestHalf = 300;  // metres from the middle to the upper edge
  static inline Only<QueltTopView> Instance;
  static inline PerRun<Event<bool>> Changed;  // true: it has opened

  static bool Active() { return Instance && Instance->active_; }
  static void Set(bool on);  // opens only while somebody edits
  static void Toggle() { Set(!Active()); }

  void Enter();
  void Exit(bool restorePose);
  void FitAll();
  void Zoom(float notches, Vector2 at);  // what is under that point stays there
  void Pan(Vector2 pixels);              // the map follows the pointer
  void Turn(float degrees) { wanted_.yaw += degrees; }
  float Cut() const;
  void SetCut(float metres);
  bool GridShown() const;
  void ShowGrid(bool shown);
  Vector2 Middle() const;  // of the picture, in pixels

  Camera* View() const { return view_.Get(); }
  QueltEditPresenter* Presenter() const { return presenter_.Get(); }

  void OnCreate() override { Instance = this; }
  void OnFrame() override;
  void OnDestroy() override { Exit(true); }

 private:
  struct Map {
    Vector2 centre;  // on the ground: x and z
    float half = 10, yaw = 0;
  };
  struct Before {  // the camera, as it comes back
    Camera::Clear clear;
    Color background;
    uint32_t layers;
    float size, near, far;
    bool flat, shadows;
    Vector3 position;
    Quaternion rotation;
    Quelt::Editing::EditCameraMode mode;
  };
  void Choose();
  void Apply();
  void Focus(const Bounds& box);
  void HearMode(Quelt::Editing::EditCameraMode mode);
  void HearKeys();
  void HearMouse();
  void HearFingers();
  bool ToggledByKey() const;
  void LayGrid();
  void MarkUpright();
  float Aspect() const;
  float MetresPerPixel(float half) const;
  Vector2 OnGround(Vector2 screen) const;  // a way on the screen, as the map is turned

  bool active_ = false, slides_ = false;
  Ref<Camera> view_;
  Ref<QueltEditPresenter> presenter_;
  Before before_{};
  Map shown_, wanted_;  // what is shown glides to what is wanted
  float floor_ = 0;
  TopClaim claim_{*this};
  Ref<TopViewBar> bar_;
  Ref<Node> grid_;
  std::vector<Ref<Node>> marks_;
  double nextMarks_ = 0;
};
