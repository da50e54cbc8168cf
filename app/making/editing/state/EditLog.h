#pragma once
#include <exception>
#include <string_view>

#include "base/PerRun.h"

namespace Quelt::Editing {

enum class EditLogChannel : uint32_t { None = 0, Selection = 1, Gizmo = 2, Net = 4, Ui = 8, History = 16, All = 31 };

// What editing has to say for the log, by channel. Warnings are always written, news only where its channel is on.
class EditLog {
 public:
  static constexpr uint32_t Usual =
      uint32_t(EditLogChannel::Selection) | uint32_t(EditLogChannel::Ui) | uint32_t(EditLogChannel::History);
  static inline PerRun<uint32_t> Enabled{Usual};  // channels, added up
  static void Info(EditLogChannel channel, std::string_view message);
  static void Warn(EditLogChannel channel, std::string_view message);
  static void Fail(EditLogChannel channel, std::string_view message, const std::exception& error);
};

}  // namespace Quelt::Editing
