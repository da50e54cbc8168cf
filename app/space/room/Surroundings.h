#pragma once
#include <memory>
#include <string>

#include "app/entry/backend/records/SceneDocument.h"
#include "base/Task.h"
#include "engine/scene/Component.h"
#include "engine/spaces/FurnishedSpace.h"

// The building or landscape in which a world plays: open ground at first, then what the scene names. The loading
// cover stays up until it stands.
class Surroundings final : public Component {
 public:
  std::string identifier;  // of what stands here now; empty for open ground
  std::string own;         // what a ready-made space has wherever it is entered from
  Event<> opened;
  bool ready() const { return ready_; }

  // Reads one beside the main thread and keeps it for this run. Whoever knows early where somebody goes asks early.
  // None for a name that is no building of ours.
  static Task<std::shared_ptr<const FurnishedSpace>> Prepare(std::string name);
  std::vector<FurnishedSpace::Place> Arrivals() const;  // where people come in
  FurnishedSpace::Walks Walks() const { return space_ ? space_->GetWalks() : FurnishedSpace::Walks(); }

  void OnCreate() override;
  void OnStart() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  Task<> Open();
  Task<std::optional<TP>> Details();
  void Settle();
  void Show(std::shared_ptr<const FurnishedSpace> space);
  std::shared_ptr<const FurnishedSpace> space_;
  bool ready_ = false, furnishing_ = false;
};
