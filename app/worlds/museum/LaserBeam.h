#pragma once
#include "app/lab/optics/BeamPaths.h"
#include "engine/scene/Node.h"

class RefractiveSurface;
namespace Quelt::Interactables {
class LabBeamView;
}

// The beam of the laser demonstration. While it is enabled, it is followed through mirror and blocks in every frame, so
// that whoever reaches into it sees it end at their hand. Where it first meets one of them stands the normal.
class LaserBeam final : public Component {
 public:
  float maxDistance = 20;  // metres
  int maxReflections = 20;
  std::vector<Ref<RefractiveSurface>> blocks;

  const Quelt::Interactables::BeamPaths& Paths() const { return paths_; }
  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void Gather();
  void Show();
  bool IsWatched() const;
  Quelt::Interactables::BeamPaths paths_;
  std::vector<Quelt::Interactables::BeamPaths::Segment> shown_;
  std::vector<Quelt::Interactables::Optic> optics_;
  Ref<Node> mirror_, target_;
  Ref<Quelt::Interactables::LabBeamView> lines_;
};
