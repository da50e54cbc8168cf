#pragma once
#include <optional>

#include "engine/scene/Node.h"

class ElementText;
class RuntimeMadeObject;
struct SentBy;

// Lets anybody in the room change words that stand there, and the plate behind them.
class TextSystem final : public Component {
 public:
  void OnCreate() override;
  void SayHere(const std::string& words);  // for the person here alone
  void SayAsRoom();                        // no longer
  // When the room was told last what it says, and how its plate looks.
  uint64_t toldAt() const { return toldAt_; }
  uint64_t plateToldAt() const { return plateToldAt_; }

 private:
  std::optional<std::string> roomSays_;  // where the person here reads something else
  RuntimeMadeObject& element() const;
  ElementText* text() const;
  void UpdateTextMessage(const std::string& words, const SentBy& by);
  void UpdateTextSize(float size, const SentBy& by);
  void UpdateTextColor(const std::string& color, const SentBy& by);
  void UpdateTextBackgroundShown(bool shown, const SentBy& by);
  void UpdateTextBackgroundColour(const std::string& colour, const SentBy& by);
  uint64_t toldAt_ = 0, plateToldAt_ = 0;
};
