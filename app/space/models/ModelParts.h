#pragma once
#include <map>

#include "engine/scene/Node.h"
#include "rooms/wire/RoomValue.h"

class ClipPlayer;

// What each part of a model does, the same for everybody in the room: who comes later, or has its file later, sees the
// door open and the fan turning as the others do.
class ModelParts final : public Component {
 public:
  static constexpr const char* Call = "RPC_Clip_States";
  // Starts, stops, pauses or resumes a clip; no name stops them all. False where the model has no such part.
  bool Ask(std::string_view action, const std::string& clip);
  void BeginAnew();  // as the model was made, for the whole room
  void OnCreate() override;

 private:
  struct Part {
    std::string clip;
    int32_t mode = 0;             // playing or paused
    int32_t changed = 0, at = 0;  // when, and where the clip was, in milliseconds
    bool shown = false;
  };
  ClipPlayer* Player() const;
  bool Pause(Part& part);
  void Tell();
  void Show(Part& part);
  void ShowAll();
  void Rest();
  void RPC_Clip_States(const RoomList& clips, const Ints& modes, const Ints& changed, const Ints& at);
  Live<std::map<std::string, Part, std::less<>>> parts_;  // by their names: "Door"
};
