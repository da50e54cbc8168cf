/*
 * Puts the channel's name before each message and hands it to the general log. Info is the only
 * one that asks the Enabled mask; Warn and Fail write whatever it holds.
 */
#include "app/making/editing/state/EditLog.h"

#include "base/Log.h"

namespace Quelt::Editing {

namespace {

std::string LogLine(EditLogChannel channel, std::string_view message) {
  const char* name = channel == EditLogChannel::Selection ? "Selection"
                     : channel == EditLogChannel::Gizmo   ? "Gizmo"
                     : channel == EditLogChannel::Net     ? "Net"
                     : channel == EditLogChannel::Ui      ? "Ui"
                                                          : "History";
  return "[Edit." + std::string(name) + "] " + std::string(message);
}

}  // namespace

void EditLog::Info(EditLogChannel channel, std::string_view message) {
  // The usual mask is 1 + 8 + 16 = 25, so Gizmo (2) is dropped, before its line is even built.
  if (Enabled.Get() & uint32_t(channel)) Log::Info(LogLine(channel, message));
}

void EditLog::Warn(EditLogChannel channel, std::string_view message) { Log::Warning(LogLine(channel, message)); }

void EditLog::Fail(EditLogChannel channel, std::string_view message, const std::exception& error) {
  Log::Error(LogLine(channel, message) + " " + error.what());
}

}  // namespace Quelt::Editing
