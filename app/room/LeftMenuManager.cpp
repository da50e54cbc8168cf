/*
 * Registers the tools for moving the view and changing the time of day, and builds the rail's own
 * two buttons with a line below them. The component sits on the rail's parent and decides anew in
 * each frame which of these parts show. It finds them by node name, so the names given in Build
 * and those asked for in OnFrame have to agree.
 */
#include "app/room/LeftMenuManager.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/InteractionsManager.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/QueltToolsPanel.h"
#include "app/room/RoomTool.h"
#include "app/space/surroundings/DayNightManager.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

void Zoom(bool closer) {
  if (auto* controls = PCPlayerUiManager::Instance.Get()) controls->setZoomValue(closer);
}

void SwitchCamera() {
  if (CameraManager* cameras = CameraManager::Instance.Get()) cameras->switchCamera();
}

}  // namespace

void LeftMenuManager::AddTools() {
  constexpr RoomTool::OnWrist::Row None = RoomTool::OnWrist::Row::None;  // who wears a headset has their own eyes
  RoomTools::Add({.id = "ZoomIn",
                  .icon = "zoom_in",
                  .label = "tools.zoomIn",
                  .press = [] { Zoom(true); },
                  .wrist = {.row = None}});
  RoomTools::Add({.id = "Zoomout",
                  .icon = "zoom_out",
                  .label = "tools.zoomOut",
                  .press = [] { Zoom(false); },
                  .wrist = {.row = None}});
  RoomTools::Add({.id = "SwitchCamera",
                  .icon = "visibility",
                  .label = "tools.view",
                  .press = &SwitchCamera,
                  .wrist = {.row = None}});
  // Unlike the three above, this one keeps the default row on the wrist, and it is shown only to
  // those who may host or edit the scene.
  RoomTools::Add({.id = "DayNight",
                  .icon = "dark_mode",
                  .label = "tools.night",
                  .press = &DayNightManager::ChangeTime,
                  .shown = [] {
                    const auto& rights = ScenePermissionService::Instance();
                    return rights.CanHost() || rights.CanEditScene();
                  }});
}

LeftMenuManager& LeftMenuManager::Build(Node& rail) {
  constexpr char32_t WaveGlyph = 0xE766, ToolsGlyph = 0xE5D3;
  LeftMenuManager& menu = rail.parent()->Add<LeftMenuManager>();
  // OnFrame follows rail_ without a check, so it is set before a frame can pass.
  menu.rail_ = rail;
  QueltButton& reactions = Factory::IconButton(rail, "Animations", WaveGlyph, "scene.reactions.tip");
  reactions.clicked.Listen(&menu, &LeftMenuManager::OnClickAnimations);
  BarWord::AddToRail(reactions, "scene.reactions.word");
  QueltButton& tools = Factory::IconButton(rail, "Tools", ToolsGlyph, "tools.tip");
  tools.clicked.Listen(Action<>(&QueltToolsPanel::Toggle));
  BarWord::AddToRail(tools, "tools.title");
  // On phones it is all that is left of the rail while that rests: it has the same place before and after.
  if (QueltPhoneSize::IsPhone()) tools.node().SetIndex(reactions.node().index());
  // Made after the two buttons and before features add theirs, because OnFrame tells the two
  // groups apart by their index relative to this line.
  Factory::Size(Factory::Divider(rail).node(), 28, 1);
  return menu;
}

void LeftMenuManager::OnClickAnimations() {
  // Looked up at each press, because the answer changes once the local player's body brings its
  // own manager.
  if (InteractionsManager* mine = InteractionsManager::Mine()) mine->setInverseActiveStatus();
}

void LeftMenuManager::OnFrame() {
  const bool editing = EditMode::IsOn();
  // Without the question whether it is open, the toggle would open the panel again in the next
  // frame of editing.
  if (editing && QueltToolsPanel::IsOpen()) QueltToolsPanel::Toggle();
  const auto show = [&](const char* name, bool shown) {
    // Touches a part only when its state differs, as this runs in each frame. A name that isn't
    // found is passed over.
    if (Node* part = rail_->Child(name); part && part->active() != shown) part->SetActive(shown);
  };
  const bool works = editing || WordsInRoom::IsCloseWork();                                 // with both hands
  show("Animations", !works && !(*PlayerMovement::Led)() && !QueltSharedHud::RailRests());  // who sits can't play any
  show("Tools", !works);
  // The line parts them from what features have added below.
  const Node* line = rail_->Child("Divider");
  // Only active buttons with a higher index than the line count, so features that are all hidden
  // leave no line with nothing below it.
  const bool more = std::ranges::any_of(rail_->children(), [line](const Node* child) {
    return child->active() && child->index() > line->index() && child->Get<QueltButton>();
  });
  // During close work both buttons above are gone, so the line goes too, even if features still
  // show below.
  show("Divider", !works && more);
}
