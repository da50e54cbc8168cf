#pragma once
#include <string_view>
#include <vector>

#include "base/Cancel.h"
#include "base/Object.h"

class ExecutableContext;
class Node;
class RoomPlayer;

// Who runs what a trigger starts: whoever saw the event, whoever runs the room's scripts, or the owner of its thing.
enum class TriggerScope : int32_t { Local, Room, Owner };

// One run of a script, as it is handed to each of its blocks.
struct ScriptRun {
  Cancel Token;                   // ends it
  int32_t TriggerActor = 0;       // the player who caused it; 0: none
  std::vector<int32_t> Together;  // who caused it, where these are several: a team, the people of one conversation
  int32_t Depth = 0;              // through how many triggers the cause came
  bool FromNotification = false;
  Ref<ExecutableContext> Context;  // the page, or the copy of a thing, whose script it is; none for effects

  static ScriptRun For(TriggerScope scope, Cancel token, int32_t depth = 0);  // without a cause
  // The cause of a run that is about these people, for blocks that mean "User who triggered event". None: everybody.
  static ScriptRun About(const RoomPlayer* player);
  static ScriptRun About(const std::vector<RoomPlayer*>& players);
  ScriptRun Next(Cancel token) const;  // what it causes itself
  bool TriggeredHere() const;          // by the player of this device
  bool IsPersonal() const { return TriggerActor != 0 || !Together.empty(); }
  bool IsAbout(int32_t actor) const;  // also where it is about nobody in particular

  // The thing that a block names, or none. That is said once for each name: "Move skipped: ...".
  Node* Target(std::string_view selector, std::string_view block) const;
};
