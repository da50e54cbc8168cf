#pragma once
#include <functional>

#include "app/making/panels/InspectorTab.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// The object panel beside the thing that is chosen in the space. Whatever it can be or do has a page there:
// `QueltInspectorTabs::Register<ZoneTab>()`. Roles of objects show as chips below the tabs (QueltObjectRoles).
class QueltInspectorTabs {
 public:
  // ---- said by the editing session
  static inline PerRun<std::function<RuntimeMadeObject*()>> chosen;
  static inline PerRun<Action<>> letGo;

  template <std::derived_from<InspectorTab> T>
  static void Register() {
    Register(Own<InspectorTab>(Make<T>()));
  }
  static void Register(Own<InspectorTab> tab);  // one with the same id takes the place of the first
  static std::string_view TitleKeyOf(std::string_view id);
  static RuntimeMadeObject* Selected();  // while a space is edited
  static std::string Shown();            // the page that is open
  static void Open(std::string_view id);
  static void OpenSoon(std::string_view id);  // as soon as it applies: what was just added has to come back first
  static void Rebuild(std::string_view id);
  static void Renew(std::string_view id);         // it became the page of a role, or of another one
  static bool ShowsAll(const InspectorTab& tab);  // nothing has changed since its page was built
  static void KeepPage(const InspectorTab& tab);  // it shows what has just been changed
  // A page was built, with this id: others may add to it, such as a summary above.
  static inline PerRun<Event<std::string_view, Node&, RuntimeMadeObject&>> Built;
  static void Boot();
};

}  // namespace Quelt::Creator
