#pragma once
#include "app/space/looks/SceneLookPresets.h"
#include "app/space/surroundings/SceneLookBlock.h"
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

// The ground of an open space, under a sun of its own: there where no building stands, also when somebody has taken it
// away. It lies around the place where people arrive, and shows what the look of the scene says.
class QueltGround final : public Component {
 public:
  static constexpr float Smallest = 30, Largest = 3000;  // metres along a side
  static inline Only<QueltGround> Here;                  // none where a building stands
  static inline PerRun<Event<>> Stands;                  // it has come

  void Apply(const SceneLookBlock& look);
  Collider* collider() const { return collider_.Get(); }
  MeshRenderer* skin() const { return skin_.Get(); }
  float ownGloss() const { return preset().gloss; }
  struct Arrival {
    Vector3 centre;
    float radius = 8;
    bool operator==(const Arrival&) const = default;
  };
  Arrival Arriving() const;  // where people come in

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  const GroundPreset& preset() const { return SceneLookPresets::Ground(look_->ground); }
  void Stand();
  void Clear();
  void Wear();
  Task<> Fetch(std::string id);
  void Place();
  void Paint();
  void Colour();
  Task<> LayPicture(std::string link);
  void Flow();
  void BuildPlatform();

  Ref<Node> ground_, platform_;
  Ref<Collider> collider_;
  Ref<MeshRenderer> skin_;
  Own<Material> worn_;
  Own<Texture> ownPicture_;
  Live<SceneLookBlock> look_;
  Live<Arrival> arrival_;
  std::string wornId_, picture_;
  Vector2 drifted_;  // shares of a tile
  double nextLook_ = 0;
};
