#pragma once
#include "app/lab/core/LabObject.h"
#include "engine/scene/Listed.h"
#include "engine/scene/Node.h"

class Collider;
class ElementText;
class LineRenderer;
class Renderer;

namespace Quelt::Interactables {

// A marked rectangle. The lab objects that stand in it belong together: to all, or to the person or team that uses
// them first. They are reset together, and learners may find the contents of their unnamed bottles exchanged.
class LabStation final : public Listed<LabStation>, public ILabPart {
 public:
  static constexpr const char* KindId = "station";
  static LabStation* Of(const LabObject& lab);  // on which it stands; or none

  LabObject& Lab() const { return *lab_; }
  const std::vector<Ref<LabObject>>& Members() const { return members_; }
  bool IsHomeOf(const LabObject& lab) const;  // its makers have put it here, wherever people have carried it
  std::vector<LabObject*> ToReset() const;    // the members and what was carried away, then the station itself
  bool Personal() const { return lab_->Text("own") != LabBlock::Shared; }
  bool SelfReset() const { return lab_->Bool("selfReset"); }
  float Width() const { return lab_->Number("width", 1.2f); }
  float Depth() const { return lab_->Number("depth", 0.7f); }
  std::string Title() const;  // its label, or its number
  std::string Claim() const;  // whose it is; empty for those that are for all

  void Gather();        // who stands on it; done four times a second
  void Used();          // by who plays here: exchanges what has to be, once after each reset
  void RequestReset();  // by who plays here, if they may

  static void Boot();
  void OnCreate() override;
  void OnShown() override;
  void OnHidden() override;
  void OnLab(LabObject& lab, const LabChange& change) override;

 private:
  // The part of the space that belongs to it, as it lies now.
  struct Area {
    Matrix4 back;  // into the station's own space
    float width, depth;
    bool Holds(Vector3 place) const;
  };
  Area OwnArea() const;
  int Number() const;
  void Build();
  void Draw();
  void ShowTitle();
  void Leave(LabObject& member);

  Ref<LabObject> lab_;
  Live<std::vector<Ref<LabObject>>> members_;
  Ref<LineRenderer> outline_;
  Ref<Renderer> floor_;
  Ref<ElementText> title_;
  Ref<Collider> ground_;
};

}  // namespace Quelt::Interactables
