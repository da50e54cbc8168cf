#pragma once
#include "engine/scene/Node.h"

class ElementText;
class RuntimeMadeObject;
struct SentBy;

// Lets anybody in the room change words that stand there, and the plate behind them.
class TextSystem final : public Component {
 public:
  void OnCreate() override;

 private:
  RuntimeMadeObject& element() const;
  ElementText* text() const;
  void UpdateTextMessage(const std::string& words, const SentBy& by);
  void UpdateTextSize(float size, const SentBy& by);
  void UpdateTextColor(const std::string& color, const SentBy& by);
  void UpdateTextBackgroundShown(bool shown);
  void UpdateTextBackgroundColour(const std::string& colour);
};
