#pragma once
#include "rooms/web/Dial.h"
#include "rooms/wire/Protocol.h"

// Thousands of players who only walk: each sends his 40 bytes 20 times a second and counts what he hears. Much
// lighter than real clients, so that one machine can be the crowd and the service at once.
class Crowd {
 public:
  struct Tally {
    uint64_t sent = 0, heard = 0;
    std::vector<uint32_t> after = std::vector<uint32_t>(2000);  // how many arrived after so many milliseconds
    double Share(double part) const;                            // milliseconds within which this part of all arrived
  };
  // Nobody may take all places of a room, so they have several accounts.
  Crowd(const std::string& address, const std::filesystem::path& certificate, std::vector<std::string> tickets);
  ~Crowd();
  // True when all are in their rooms.
  bool Fill(int rooms, int players);
  Tally Walk(double seconds);  // what was sent in that time and, a little later, heard

 private:
  struct Walker;
  std::string address_;
  std::vector<std::string> tickets_;
  std::vector<std::unique_ptr<Web>> webs_;
  std::vector<std::shared_ptr<Walker>> walkers_;
  std::atomic<int> in_ = 0, lost_ = 0;
  std::atomic<bool> walking_ = false;
};
