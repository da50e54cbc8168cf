#pragma once
#include "app/worlds/ObjectReseter.h"

struct EscapeState;

// Each crow that looks at its sign pushes a word out of the wall. After the last one two golden letters fly to the
// door, and the snakes crawl there and are gone.
class CrowsPanelManager final : public Component {
 public:
  static constexpr float DoorLetters = 1.2f;  // seconds in which they fly
  std::vector<int> Ways() const;              // degrees that each crow must turn by, clockwise
  void OnCreate() override;

 private:
  void AddWord(const std::string& number);
  void AddCrow(int number);
  void Follow(const EscapeState& game, bool atOnce);
  static void Crawl(ObjectReseter& snake, Vector3 to, bool atOnce);
  std::vector<Ref<ObjectReseter>> crows_, words_, letters_, snakes_;
};
