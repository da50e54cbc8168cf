#pragma once
#include "app/lab/core/LabObject.h"

namespace Quelt::Interactables {

// Shares what play has made of lab objects with the room, and keeps two people from using the same device at once.
class LabNet {
 public:
  static constexpr const char *LivePrefix = "lb.", *LockPrefix = "lu.", *ClaimPrefix = "lc.";
  static constexpr double SendEvery = 0.15;  // seconds; what a deed has changed goes out at once
  static constexpr int64_t LockSeconds = 20;

  static double Clock();     // seconds, the same for all in the room; times in the lab's values are meant by it
  static int32_t MyActor();  // -1 outside a room

  // ---- one at a time
  static int32_t Holder(const LabObject& lab);  // who has it: their number in the room. 0: nobody
  // Also to be called every few seconds, for as long as it is used. Hosts look and help without taking it from others.
  static bool TryTake(LabObject& lab);
  static void Release(LabObject& lab);
  static bool TakenByOther(const LabObject& lab);

  // ---- for the core of the lab
  static Json Read(std::string_view id);  // as the room has it; an empty object where nothing has changed
  static void Write(LabObject& lab);      // soon
  static void Forget(LabObject& lab);
  static void Refresh(LabObject& lab);  // shows what the room says
  static void Boot();
  static void Tick();
};

}  // namespace Quelt::Interactables
