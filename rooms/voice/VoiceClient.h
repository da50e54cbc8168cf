#pragma once
#include "rooms/RoomClient.h"
#include "rooms/voice/VoiceRecorder.h"
#include "rooms/voice/VoiceSpeaker.h"

// The voices of a room, on a line of their own with a log-in of their own: where it fails, the room stays. Follows
// its room client from room to room by itself.
class VoiceClient final : public Object {
 public:
  VoiceClient(Web& web, RoomClient& rooms);
  ~VoiceClient() override;

  enum class State { Idle, Connecting, Connected, Joined };
  State state() const { return state_; }

  // Spoken to: one group. Heard: those listed, and always 0, which reaches everyone.
  void SetGroups(uint8_t spoken, std::vector<uint8_t> heard);
  // One for each other player, for as long as somebody keeps it.
  std::shared_ptr<VoiceSpeaker> Speaker(int32_t actor);
  const Own<VoiceRecorder> recorder;

  void Pump();

  Event<> Connected, Joined;
  Event<const std::string&> Refused;
  Event<Cause> Disconnected;

 private:
  struct Speakers;
  void Connect();
  void Follow();
  void Take(std::string_view record);
  void TellGroups();
  template <class F>
  void Say(Protocol::Say what, F fill) {
    std::string record;
    Protocol::Append(record, what, fill);
    line_->Send(std::move(record));
  }

  Web& web_;
  Ref<RoomClient> rooms_;
  std::shared_ptr<RoomLine> line_;
  std::shared_ptr<Speakers> speakers_;
  State state_ = State::Idle;
  const JoinedRoom* followed_ = nullptr;  // only compared
  double tryAt_ = 0;
  uint8_t spoken_ = 0;
  std::vector<uint8_t> heard_;
};
