#pragma once
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/interface/canvas/Group.h"
#include "engine/render/Renderer.h"

struct RoomEvent;

// People who arrive or are put elsewhere take shape from the ground up, in a ring of light and with a soft chime.
class QueltMaterialize {
 public:
  static constexpr float Seconds = 1.45f, Intensity = 2;
  static constexpr uint8_t TeleportEvent = 41;  // of the room: the view's number, from where, to where
  static constexpr Color Accent{0.133f, 0.827f, 0.933f, 1};

  // For who plays here and has just been put elsewhere: shown here and to everybody.
  static void AnnounceTeleport(PlayerNetworkSetup* player, Vector3 from, Vector3 to);
  static void Teleported(PlayerNetworkSetup* player, Vector3 from, Vector3 to);
  static void Appear(PlayerNetworkSetup* player);
  static void Burst(Vector3 feet, float height);
  static Own<Material> Body();  // what a body is made of meanwhile
  static void Listen();

 private:
  struct Look;
  static Look* Ready();  // none where this device can't show it
  static void Received(const RoomEvent& event);
  static void Rehearse(Camera& eye);
};

// One person who takes shape. Another one ends it.
class QueltMaterializeRun final : public Component {
 public:
  static constexpr float ArrivedWithin = 0.6f;   // metres
  static constexpr float ArrivePatience = 1.2f;  // seconds
  static constexpr float Lead = 0.1f;            // of the time, before the body begins

  void Begin(PlayerNetworkSetup& who);
  void Arrive(PlayerNetworkSetup& who, Vector3 to);  // unseen until they are there
  void Stop();
  bool IsUnderWay() const { return !dressed_.empty(); }
  void OnDisable() override { Stop(); }

 private:
  Routine Travel(Vector3 to);
  Routine Build();
  void Hold(bool hidden);
  std::vector<Renderer*> Gather() const;
  void Swap();
  void Restore();

  Ref<PlayerNetworkSetup> player_;
  Ref<Group> board_;
  struct Dressed {
    Ref<Renderer> renderer;
    std::vector<Own<Material>> before;
  };
  std::vector<Dressed> dressed_;
  std::vector<Own<Material>> made_;
  Live<std::vector<Renderer::Hide>> held_;
};
