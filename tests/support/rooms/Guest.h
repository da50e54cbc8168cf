#pragma once
#include "rooms/RoomClient.h"

// Another person in the rooms: the real client without the program around it. Comes back by himself when his line
// drops, as the program does.
class Guest final : public Object {
 public:
  Guest(Web& web, std::string name);

  void Connect(const std::string& url, const std::string& ticket);
  // Joins the room that holds this match key, or opens one of this name.
  void Meet(const std::string& matchKey, const std::string& roomName);
  // Sends this many bytes as the stream of an object of his own, from now on.
  void Stream(size_t bytes);
  void Pump();

  bool In() const { return client->state() == RoomClient::State::Joined; }
  int32_t actor() const { return client->me().actor; }

  const Own<RoomClient> client;
  std::string name;
  double patience = 1;  // 1: tries to come back after 1, 2, 4, 8 and 16 s
  int returns = 0;
  std::vector<Cause> causes;            // of each time that his line ended
  std::map<int32_t, uint64_t> streams;  // heard, by sender
  std::vector<RoomEvent> heard;         // but for changed properties

  // Whoever hears its own echo has heard all that the room was told before.
  static bool IsEcho(const RoomEvent& event) {
    const RoomTable* changes = event.code == RoomEvent::PropertiesCode ? event.content.As<RoomTable>() : nullptr;
    return changes && changes->Find(std::string_view("echo"));
  }
  static void SayEcho(RoomClient& client) { client.SetProperties(client.me(), {{"echo", true}}); }
  int echoes = 0;

 private:
  void OnDisconnected(Cause cause);
  void OnJoined();
  void OnHappened(const RoomEvent& event) {
    if (IsEcho(event))
      ++echoes;
    else if (event.code != RoomEvent::PropertiesCode)
      heard.push_back(event);
  }
  void Look();

  std::string matchKey_, roomName_;
  size_t streamed_ = 0;
  uint8_t step_ = 0;
  Own<RoomView> body_;
  std::map<int32_t, Own<RoomView>> bodies_;
  int tries_ = -1;
  double tryAt_ = 0, droppedAt_ = 0;
};

// Several people on one network, and the patience to wait until something is true for them.
class Guests {
 public:
#if __has_feature(thread_sanitizer)
  static constexpr int Slower = 6;  // at least so many times as long takes everything with it
#else
  static constexpr int Slower = 1;
#endif
  Guest& Add(const std::string& name);
  // Pumps all of them until it holds; false when that takes too long.
  bool Until(const std::function<bool()>& holds, double seconds = 10);
  void Run(double seconds);
  // Until each has heard what all had to say, and what they answered. What hasn't come then doesn't come.
  bool Settle();
  auto begin() { return all.begin(); }
  auto end() { return all.end(); }

  Web web;
  std::vector<Own<Guest>> all;

 private:
  void Pump();
};
