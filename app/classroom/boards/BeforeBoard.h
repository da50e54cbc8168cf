#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"
#include "engine/interface/canvas/Quiet.h"

class PlayerNetworkSetup;
class QueltTagFacing;

namespace Quelt::Whiteboard {

// While one draws, one sees neither oneself nor others who stand before the board; on this device alone. A phone shows
// the board alone, as large as its screen.
class BeforeBoard final : public Component {
 public:
  static constexpr int Order = 500;    // when the camera has moved
  void Watch(QueltWhiteboard* board);  // none: everybody is seen again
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
  static void ComeClose(const QueltWhiteboard& board);
  static bool Covers(const PlayerNetworkSetup& person, const QueltWhiteboard& board);
  Ref<QueltWhiteboard> board_;
  Live<std::vector<Aside>> aside_;
  Live<std::optional<Quiet>> quiet_;
};

}  // namespace Quelt::Whiteboard
