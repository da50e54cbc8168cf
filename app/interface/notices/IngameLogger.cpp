/*
 * Keeps the lines of a log together with the labels that show them: adding a line opens the panel,
 * and deleting the last one closes it. A line with a time starts a task that waits, looks the line
 * up by its label and deletes it.
 */
#include "app/interface/notices/IngameLogger.h"

#include <algorithm>

#include "engine/scene/Waits.h"

namespace IngameLogger {

void Logger::OnCreate() {
  if (Instance) return Destroy(node());
  Instance = this;
}

LogMessage* Logger::AddLog(const std::string& message, const Color& color, float seconds) {
  constexpr float Alike = 1e-10f;
  logInterface->SetActive(true);
  Node& row = logPrefab->Copy(&*logContent);
  row.SetActive(true);
  Label& text = *row.Below<Label>();
  text.SetText(message);
  // A colour whose four squares add up to almost nothing counts as not given and turns white.
  // Opaque black has an alpha of 1 and stays black.
  const bool none = color.r * color.r + color.g * color.g + color.b * color.b + color.a * color.a < Alike;
  text.SetColor(none ? Color{1, 1, 1, 1} : color);
  LogMessage& line = logMessages.emplace_back(LogMessage{message, color, seconds, text});
  if (seconds > 0) DeleteLater(text, seconds).Forget();
  return &line;
}

// Somebody may have deleted the text meanwhile.
Task<> Logger::DeleteLater(Ref<Label> text, float seconds) {
  co_await Seconds(seconds);
  if (Ended() || !text) co_return;
  const auto line = std::ranges::find_if(logMessages, [&](const LogMessage& one) { return one.TextObject == text; });
  if (line != logMessages.end()) DeleteLog(&*line);
}

void Logger::DeleteLog(LogMessage* line) {
  // Only addresses are compared, so `line` itself is never read, and null finds nothing.
  const auto found = std::ranges::find_if(logMessages, [&](const LogMessage& one) { return &one == line; });
  if (found == logMessages.end()) return;
  if (found->TextObject) Destroy(found->TextObject->node());
  logMessages.erase(found);
  if (logMessages.empty()) logInterface->SetActive(false);
}

}  // namespace IngameLogger
