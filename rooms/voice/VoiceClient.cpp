/*
 * Runs a voice line beside the room's own. Pump drives it from the program's loop: it connects
 * once there is a room, passes the answers to Take and sees when the line ends or the room
 * changes. The steps are Hello, Welcome, Follow and Following, after which the state is Joined.
 * Sound goes past Pump both ways: frames from others go from the line straight to their speaker,
 * and recorded ones from the recorder's sink straight to the line.
 */
#include "rooms/voice/VoiceClient.h"

using Protocol::Tell;
using Say_ = Protocol::Say;

// Lets the network thread find the speaker for a frame of sound, since voices don't wait for the program's frames.
struct VoiceClient::Speakers {
  std::mutex lock;
  std::map<int32_t, std::weak_ptr<VoiceSpeaker>> all;  // under the lock

  void Put(int32_t actor, uint32_t number, std::string_view frame) {
    std::shared_ptr<VoiceSpeaker> speaker;
    {
      std::lock_guard hold(lock);
      // The lock covers the lookup alone, so a slow speaker holds up nobody else. Where no one
      // keeps the speaker any more, the frame is dropped.
      if (auto found = all.find(actor); found != all.end()) speaker = found->second.lock();
    }
    if (speaker) speaker->Put(number, frame);
  }
};

VoiceClient::VoiceClient(Web& web, RoomClient& rooms)
    : recorder(Make<VoiceRecorder>()), web_(web), rooms_(rooms), speakers_(std::make_shared<Speakers>()) {}

VoiceClient::~VoiceClient() {
  // SetSink waits for the recorder's lock, under which frames are sent, so no frame is still
  // passing through the old sink afterwards.
  recorder->SetSink(nullptr);
  if (line_) line_->Close();
}

std::shared_ptr<VoiceSpeaker> VoiceClient::Speaker(int32_t actor) {
  std::lock_guard hold(speakers_->lock);
  // A new actor gets an empty entry here, which looks the same as one whose speaker is gone: both
  // get a fresh speaker.
  std::weak_ptr<VoiceSpeaker>& place = speakers_->all[actor];
  std::shared_ptr<VoiceSpeaker> speaker = place.lock();
  if (!speaker) place = speaker = std::make_shared<VoiceSpeaker>();
  return speaker;
}

void VoiceClient::SetGroups(uint8_t spoken, std::vector<uint8_t> heard) {
  spoken_ = spoken;
  heard_ = std::move(heard);
  if (state_ == State::Joined) TellGroups();
}

void VoiceClient::TellGroups() {
  Say(Say_::Groups,
      [&](WireWriter& to) { to.Byte(spoken_).Text({reinterpret_cast<const char*>(heard_.data()), heard_.size()}); });
}

void VoiceClient::Connect() {
  state_ = State::Connecting;
  followed_ = nullptr;
  line_ = std::make_shared<RoomLine>(web_);
  // Holds the speakers and not this client, so a late frame finds them even while the client is
  // going away. A damaged voice record is dropped but still counts as taken.
  line_->direct = [speakers = speakers_](std::string_view bytes) {
    WireReader record(bytes);
    if (static_cast<Tell>(record.Byte()) != Tell::Voice) return false;
    int32_t actor = record.Int();
    uint32_t number = record.Small();
    std::string_view frame = record.Text();
    if (record.Whole()) speakers->Put(actor, number, frame);
    return true;
  };
  std::string hello;
  Protocol::Append(hello, Say_::Hello, [&](WireWriter& to) { to.Count(Protocol::Version).Put(rooms_->identity()); });
  line_->Open(rooms_->url() + Protocol::VoicePath, std::move(hello));
}

void VoiceClient::Follow() {
  const RoomClient::Place& place = rooms_->place();
  // Set when asking, not when answered, or Pump would ask again on each call in between.
  followed_ = rooms_->room();
  Say(Say_::Follow, [&](WireWriter& to) { to.Text(place.room).Int(place.actor).Text(place.secret); });
}

void VoiceClient::Pump() {
  const JoinedRoom* room = rooms_ ? rooms_->room() : nullptr;
  if (state_ == State::Idle) {
    if (room && NetLoop::Now() >= tryAt_) Connect();
    return;
  }
  RoomLine::Arrivals arrivals;
  line_->Fetch(arrivals);
  for (const std::string& message : arrivals.messages) {
    WireReader reader(message);
    while (reader.ok() && !reader.rest().empty()) Take(reader.Text());
  }
  // Comes after the messages, so that a refusal which arrived just before the end is still told.
  if (arrivals.ended) {
    recorder->SetSink(nullptr);
    state_ = State::Idle;
    tryAt_ = NetLoop::Now() + (arrivals.cause == Cause::AuthenticationRefused ? 60 : 3);
    return Disconnected(arrivals.cause);
  }
  // The room was left, for another one or for none. A line of its own costs little; it ends with the room.
  if (followed_ && followed_ != room) {
    recorder->SetSink(nullptr);
    line_->Close();
    state_ = State::Idle;
    // Leaving a room is no failure, so the next Pump may connect at once.
    tryAt_ = 0;
    return Disconnected(Cause::ClientLogic);
  }
  if (state_ == State::Connected && !followed_ && room) Follow();
}

void VoiceClient::Take(std::string_view bytes) {
  WireReader record(bytes);
  switch (static_cast<Tell>(record.Byte())) {
    case Tell::Welcome: state_ = State::Connected; return Connected();
    case Tell::Refused: return Refused(std::string(record.Text()));
    case Tell::Following:
      state_ = State::Joined;
      TellGroups();
      // Comes after TellGroups, so that the first frame already goes to the chosen group. The sink
      // runs on the feeding thread; it drops frames while the line is stuck, since late voice is
      // of no use.
      recorder->SetSink([line = std::weak_ptr(line_)](uint32_t number, std::string_view frame) {
        auto to = line.lock();
        if (!to || to->stuck()) return;
        std::string voice;
        Protocol::Append(voice, Say_::Voice, [&](WireWriter& writer) { writer.Count(number).Text(frame); });
        to->Send(std::move(voice));
      });
      if (recorder->recordWhenJoined) recorder->SetRecording(true);
      return Joined();
    case Tell::JoinFailed: followed_ = nullptr; return;  // the room is just ending; the next look decides
    default: return;
  }
}
