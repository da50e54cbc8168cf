#pragma once
#include "base/AnyOf.h"
#include "base/Only.h"
#include "engine/physics/WalkingMesh.h"

namespace Quelt::Creator {

// Where characters can walk in this space. It is worked out while somebody needs it, beside the frames, and anew when
// something has changed: elements, doors, what the makers have moved.
class QueltNavMesh final : public Component {
 public:
  static constexpr float Reach = 2.5f;  // metres from both ends of a way to the mesh
  // Others than people, characters and what moves may be passed over too: a door that opens isn't a wall.
  static inline PerRun<AnyOf<const Collider&>> PassesOver;

  static bool Ready();
  static int Built();                      // how often: ways may lead elsewhere since
  static inline PerRun<AnyOf<>> AskedFor;  // others than characters need ways
  static bool Needed();                    // there is a character that walks around obstacles, or it is asked for
  static void Soon(float seconds);         // something has changed
  // The places to walk through, without the first. Empty where the mesh knows no way.
  static std::vector<Vector3> Route(Vector3 from, Vector3 to);
  static void Boot();

  void OnFrame() override;
  void OnDestroy() override { Forget(); }

 private:
  static inline Only<QueltNavMesh> instance_;
  Task<> Build();
  void Forget();
  Live<Own<WalkingMesh>> mesh_;
  CancelSource building_;
  double loadedAt_ = -1, buildAt_ = -1;  // below 0: it isn't; nothing is due
  size_t seenObjects_ = 0;
  int seenChanges_ = 0;  // of what is taken and put back
  int built_ = 0;
  bool builds_ = false, wasEditing_ = false;
};

}  // namespace Quelt::Creator
