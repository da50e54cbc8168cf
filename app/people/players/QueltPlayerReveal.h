#pragma once
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/render/Renderer.h"

class Collider;

// Nobody is seen half-built: keeps a person who comes in out of sight until their own device says that they are ready,
// and one whose line dropped until they are back.
class QueltPlayerReveal final : public Component {
 public:
  static constexpr std::string_view Key = "vShown";  // their property: the number of the object that is ready
  static constexpr float SettleSeconds = 0.75f, ModelPatience = 15, GiveUpSeconds = 180, CheckSeconds = 0.2f;

  static void Attach(PlayerNetworkSetup& player, bool announces);
  bool Hidden() const { return hidden_; }
  bool Away() const;  // the line is down
  void OnLateFrame() override;

 private:
  void Begin(PlayerNetworkSetup& who, bool announces);
  bool Said() const;
  static bool Covered();
  Routine Announce();
  void Conceal();
  void Uncover();
  void Show();
  void Greet();

  Ref<PlayerNetworkSetup> player_;
  Ref<NetView> view_;
  bool hidden_ = false, away_ = false, greeted_ = false, solid_ = false;  // solid: its colliders stay
  double since_ = 0, nextCheck_ = 0;
  int seen_ = -1;  // how many nodes it had when it was hidden last
  Live<std::vector<Renderer::Hide>> renderers_;
  std::vector<Ref<Canvas>> canvases_;
  std::vector<Ref<Collider>> colliders_;
};
