#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"
#include "engine/interface/canvas/Quiet.h"

class PlayerNetworkSetup;
class QueltTagFacing;

namespace Quelt::Whiteboard {

// While one draws, one sees the board from close by, and neither oneself nor others who stand before it; on this device
// alone. The first step or turn takes the view back. A phone shows nothing else, and stays there.
class BeforeBoard final : public Component {
 public:
  static constexpr int Order = 500;    // when the camera has moved
  void Watch(QueltWhiteboard* board);  // none: everybody is seen again
  void OnCreate() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  struct Aside {
    explicit Aside(PlayerNetworkSetup& person);
    Aside(Aside&&) noexcept = default;
    Aside& operator=(Aside&& other) noexcept;
    ~Aside();
    Ref<PlayerNetworkSetup> person;
    Ref<Node> model;
    Ref<QueltTagFacing> name;
    std::vector<Renderer::Hide> parts;
  };
  struct Pose {
    Vector3 place;
    Quaternion turn;
  };
  static Pose CloseTo(const QueltWhiteboard& board, const Camera& camera);
  bool IsAtWork() const { return bool(board_); }
  bool Acts();
  void MoveView();
  static bool Covers(const PlayerNetworkSetup& person, const QueltWhiteboard& board);
  Ref<QueltWhiteboard> board_;
  Live<std::vector<Aside>> aside_;
  Live<std::optional<Quiet>> quiet_;
  Pose close_;
  float way_ = 0;                   // from the usual view to the close one, up to 1
  bool isTaken_ = false;            // by who draws, who wants to look elsewhere
  std::optional<Vector2> heading_;  // of the usual view, when they began
};

}  // namespace Quelt::Whiteboard
