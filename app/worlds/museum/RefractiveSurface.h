#pragma once
#include "app/interface/notices/RoomLabel.h"
#include "app/lab/optics/OpticShape.h"
#include "app/people/pointing/Readable.h"
#include "engine/scene/Node.h"

class ElementText;
class MeshRenderer;

// A block that bends the laser's light. A label above it says how strongly.
class RefractiveSurface final : public Component, public Readable {
 public:
  static constexpr std::array<float, 4> possibleIndexes{1.333f, 1.517f, 1.655f, 2.417f};  // water, glasses, diamond
  float refractiveIndex = 1.5f;
  std::shared_ptr<const Quelt::Interactables::BlockForm> form;
  Vector3 middle;  // of its form, in its own space
  float turned = 0;

  void SetIndex(float index);
  Matrix4 Pose() const;  // of its form
  void OnCreate() override;
  void OnLateFrame() override;
  std::optional<Words> ToRead() const override;

 private:
  std::array<Vector3, 4> Corners() const;  // of its label
  Ref<ElementText> tmp_;
  Ref<MeshRenderer> plate_;
  Quelt::UI::RoomLabel place_{Quelt::UI::RoomLabel::Rank::Count};
};
