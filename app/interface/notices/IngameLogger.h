#pragma once
#include <list>

#include "base/Only.h"
#include "base/Task.h"
#include "engine/interface/graphics/Label.h"

namespace IngameLogger {

struct LogMessage {
  std::string Message;
  ::Color Color;
  float Timer = 0;  // seconds; 0: it stays until somebody deletes it
  Ref<Label> TextObject;
  void UpdateText(const std::string& message) {
    Message = message;
    if (TextObject) TextObject->SetText(message);
  }
};

// Lines on the screen of a scene that is being tried out. Whoever puts it there brings the panel, the place for the
// lines, and a line to copy.
class Logger final : public Component {
 public:
  static inline Only<Logger> Instance;
  Ref<Node> logPrefab, logContent, logInterface;
  std::list<LogMessage> logMessages;  // the oldest first; each stays where it is

  LogMessage* AddLog(const std::string& message, const Color& color, float seconds = 0);
  void DeleteLog(LogMessage* line);
  static void UpdateLogText(LogMessage& line, const std::string& message) { line.UpdateText(message); }

  void OnCreate() override;

 private:
  Task<> DeleteLater(Ref<Label> text, float seconds);
};

}  // namespace IngameLogger
