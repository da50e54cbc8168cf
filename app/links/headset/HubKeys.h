#pragma once
#include <map>
#include <string>

// What this device needs to be known again by those it was paired with: an id that it makes once, and a key for each of
// them, which is a secret. A device may be a trainer's and a headset, each with its own. Kept apart from the settings,
// because the program may run at the same time.
class HubKeys {
 public:
  explicit HubKeys(std::string role) : role_(std::move(role)) {}  // "trainer" or "headset"
  std::string Id() const;
  std::map<std::string, std::string> All() const;  // by the id of the other side
  void Keep(const std::string& other, const std::string& key) const;
  std::map<std::string, int> Numbers() const;  // by which a trainer calls them
  void KeepNumber(const std::string& other, int number) const;

 private:
  struct Known;
  Known Read() const;
  bool Write(const Known& known) const;
  std::string Secret(const std::string& other) const { return "quelt.hub." + role_ + "." + other; }
  const std::string role_;
};
