#pragma once
#include <memory>
#include <string>

#include "base/Event.h"
#include "base/Only.h"
#include "base/Task.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/scene/Component.h"

// A wall that only keeps people from falling off an edge. Nobody sees it, so nothing can be put on it.
class UnseenWall final : public Component {};

// The building or landscape in which a world plays. It comes into the room like any other element, so that its makers
// can take it away again; a ready-made space has its own. Reads what it shows beside the main thread.
class Surroundings final : public Component {
 public:
  std::string identifier;                             // of what it shows
  static inline Only<Surroundings> Here;              // the one that stands; none: open ground
  static inline Only<Surroundings> Coming;            // on its way
  static inline PerRun<Event<Surroundings&>> Stands;  // one has just been built

  // Reads one and keeps it for this run. Whoever knows early where somebody goes asks early. None for a name that is
  // no building of ours.
  static Task<std::shared_ptr<const FurnishedSpace>> Prepare(std::string name);
  std::vector<FurnishedSpace::Place> Arrivals() const;         // where people come in
  const FurnishedSpace* Plan() const { return space_.get(); }  // none while it is on its way
  // Movable pieces, by the name that the plan has for them: each is a node of its own with a solid box.
  std::vector<Node*> Pieces(std::string_view name) const;
  FurnishedSpace::Walks Walks() const { return space_ ? space_->GetWalks() : FurnishedSpace::Walks(); }

  static void AddTemplates();                                              // by their identifiers
  static void SmoothForHeadset(Node& shown, const FurnishedSpace& space);  // every gleam trembles there
  static void MakeSolid(Node& shown, const FurnishedSpace& space);  // its walls and furniture, below what shows it
  void OnCreate() override { Open().Forget(); }

 private:
  Task<> Open();
  void Show();
  std::shared_ptr<const FurnishedSpace> space_;
};
