#pragma once
#include "base/Task.h"
#include "engine/scene/Node.h"

class Body;
class RuntimeMadeObject;
struct SentBy;

// How an element behaves as a thing: whether it falls, lets people through, can be taken. Anybody may change that for
// the whole room.
class ElementPhysics final : public Component {
 public:
  static constexpr float Lightest = 0.01f, Heaviest = 100000;  // kilograms
  void Settle();  // its body does as the element says; again, once there is something to bump into
  void OnCreate() override;

 private:
  class Change {  // as long as it lives, the room changes how the thing behaves
   public:
    Change(ElementPhysics& of, const SentBy& by);
    Change(const Change&) = delete;
    ~Change();

   private:
    ElementPhysics& of_;
    bool fell_;
  };
  RuntimeMadeObject& element() const;
  bool Falls() const;     // for its makers, whoever has it now
  Task<> SettleInTime();  // once the world is open
  void SetFalls(bool falls);
  void LetThrough(bool through);
  void RPC_Set_Object_Gravity(bool gravity, const SentBy& by);
  void RPC_Set_Object_Trigger(bool through, const SentBy& by);
  void RPC_Set_Object_Kinematic(bool kinematic, const SentBy& by);
  void RPC_Set_Object_Position_Frozen(bool frozen, const SentBy& by);
  void RPC_Set_Object_Rotation_Frozen(bool frozen, const SentBy& by);
  void RPC_Set_Object_Grabbable(bool grabbable, const SentBy& by);
  void RPC_Set_Object_Mass(float kilograms, const SentBy& by);
  void RPC_Set_Object_Colliders(bool boxes, const SentBy& by);
  Live<bool> awaits_{false};
};
