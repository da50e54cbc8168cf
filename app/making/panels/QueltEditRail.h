#pragma once
#include "app/making/panels/CreatorPanel.h"
#include "app/room/QueltOnePanel.h"
#include "base/Only.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

class CreatorLauncher;

// The tools with which an activity is made. While a space is edited, the rail at its left has a button that lists them.
//
//   QueltEditRail::Add<ZonesPanel>("zones", "grid_view", "zones.panel.title");
//
// A sentence about the tool stands under "creator.tools.<id>.line". A panel with a static `int Count()` has that shown
// beside its name.
class QueltEditRail {
 public:
  struct Tool {
    std::string id, icon, labelKey, lineKey;
    Action<> press, close;
    std::function<bool()> isOpen;
    std::function<int()> count;
  };
  template <std::derived_from<CreatorPanel> T>
  static void Add(std::string id, std::string icon, std::string titleKey) {
    Tool tool{.id = id, .icon = std::move(icon), .labelKey = titleKey, .lineKey = "creator.tools." + id + ".line"};
    tool.isOpen = [] { return panel_<T> && panel_<T>->IsOpen(); };
    tool.close = [] {
      if (panel_<T>) panel_<T>->Close();
    };
    tool.press = [id, titleKey] {
      if (!panel_<T>) {
        panel_<T> = Scenes::Kept().Add("Quelt_" + id).template Add<T>();
        panel_<T>->Begin("Quelt_" + id + "_panel", titleKey);
      }
      if (panel_<T>->IsOpen()) return panel_<T>->Close();
      QueltOnePanel::Close(QueltOnePanel::Tools, id);
      panel_<T>->Open();
    };
    if constexpr (requires { T::Count(); }) tool.count = [] { return T::Count(); };
    Add(std::move(tool));
  }
  static inline PerRun<Event<const std::string&>> Opened;       // by its id, whoever asked for it
  static inline PerRun<Event<CreatorLauncher&>> LauncherBuilt;  // for buttons below its list
  static void Add(Tool tool);                                   // one with the same id takes the place of the first
  static void OpenTool(std::string_view id);
  static void CloseTool(std::string_view id);
  static void ToggleLauncher();
  static void Boot();

 private:
  template <class T>
  static inline Only<T> panel_;
};

// The tools of whoever leads a session, listed by a button of the top bar while one of them is offered.
class QueltCreatorHud {
 public:
  struct Tool {
    std::string id, icon, labelKey, lineKey;
    Action<> press;
    std::function<bool()> shown, isOpen;
  };
  static void Add(Tool tool);
  static void ToggleLauncher();
  static void Boot();
};

}  // namespace Quelt::Creator
