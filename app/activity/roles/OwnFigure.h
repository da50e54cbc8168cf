#pragma once
#include "app/activity/motions/MotionStage.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/activity/roles/QueltOutfit.h"

namespace Quelt::Creator {

// The person here, or somebody else in the room, as a picture on a plate, in the outfit of a role. Until it is to move,
// it stands still and costs nothing.
//
//   OwnFigure& me = OwnFigure::Make(plate, OwnFigure::View::Half);
//   me.Wear(role, team);
//   me.Move("anim:wave");
class OwnFigure final : public Component {
 public:
  enum class View : uint8_t { Half, Large, Whole };  // from the chest up, from the knees, or from the feet
  static OwnFigure& Make(Node& plate, View view, const RoomPlayer* somebody = nullptr);
  // How much higher than wide a plate for `Large` is. On a higher one, more of the legs is seen.
  static constexpr float LargeShape = 1.4f, ToTheFeet = 1.36f;  // the latter times as high, it shows all
  static OwnFigure& InRoom(Node& parent, float height);         // the same on a new plate
  void Wear(const RoleDef* role, const TeamDef* team);
  void Move(const std::string& motion);  // once; then it stands and breathes
  void Rest();

  void OnStart() override;
  void OnLateFrame() override;

 private:
  Task<> Build();
  void Dress();
  void Draw();
  View look_ = View::Half;
  std::string avatar_;  // whom it shows
  float tall_ = 1.7f;   // metres
  float top_ = 1.7f;    // the same with a hat
  Own<MotionStage> stage_;
  Own<WornOutfit> worn_;
  Ref<TextureImage> view_;
  std::optional<RoleDef> role_;
  std::optional<TeamDef> team_;
  std::string motion_;
  double settledAt_ = 0;
  Vector2 drawnFor_;
};

}  // namespace Quelt::Creator
