#pragma once
#include "app/making/panels/CreatorPanel.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/RoomTool.h"
#include "base/Only.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

class CreatorLauncher;

// The tools with which an activity is made, `RoomTool::Group::Activities` to `Content`. While a space is edited, the
// rail at its left has a button that lists them. One that opens a panel of its own:
//
//   QueltEditRail::Add<ZonesPanel>({.id = "zones", .group = Places, .icon = "select_all", .label =
//   "zones.panel.title"});
//
// A sentence about the tool stands under "creator.tools.<id>.line". A panel with a static `int Count()` has that shown
// beside its name.
class QueltEditRail {
 public:
  template <std::derived_from<CreatorPanel> T>
  static void Add(RoomTool tool) {
    tool.lit = [] { return panel_<T> && panel_<T>->IsOpen(); };
    tool.close = [] {
      if (panel_<T>) panel_<T>->Close();
    };
    tool.press = [id = tool.id, title = tool.label] {
      if (!panel_<T>) {
        panel_<T> = Scenes::Kept().Add("Quelt_" + id).template Add<T>();
        panel_<T>->Begin("Quelt_" + id + "_panel", title);
      }
      if (panel_<T>->ComesBack()) return;
      if (panel_<T>->IsOpen()) return panel_<T>->Close();
      QueltOnePanel::Close(QueltOnePanel::Tools, id);
      panel_<T>->Open();
    };
    if constexpr (requires { T::Count(); }) tool.number = [] { return T::Count(); };
    Add(std::move(tool));
  }
  static void Add(RoomTool tool);
  static inline PerRun<Event<CreatorLauncher&>> LauncherBuilt;  // for buttons below its list
  static RoomTools::View Tools();
  static bool IsOne(const RoomTool& tool);
  static std::string NameKeyOf(std::string_view id);
  static void OpenTool(std::string_view id);
  static bool StartEditing();             // for who isn't editing yet; false, with a notice, where one can't
  static void GoTo(std::string_view id);  // starts editing, and opens this tool
  static void CloseTool(std::string_view id);
  static void ToggleLauncher();
  static bool IsLauncherShown();
  static void Boot();

 private:
  template <class T>
  static inline Only<T> panel_;
};

// The tools of whoever leads a session, `RoomTool::Group::Leading`, listed by a button of the top bar while one of them
// is offered.
class QueltCreatorHud {
 public:
  static void ToggleLauncher();
  static void Boot();
};

}  // namespace Quelt::Creator
