/*
 * Lists tools on two cards, one opened from the rail for making things and one from the top bar
 * for whoever leads a session. Each Boot adds the card's button as a tool itself, with the same id
 * but in a different group. A press goes through the shared Toggle, which builds the card on first
 * use and hands it a function that gathers the tools. The methods that take an id look the tool up
 * among Tools() and press or close it according to whether it is lit.
 */
#include "app/making/panels/QueltEditRail.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/panels/CreatorLauncher.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/QueltSharedHud.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Hud = UI::QueltSharedHud;

namespace {

constexpr const char* ButtonName = "Creator_tools";

// Both stay empty until their button is first pressed, so they are tested before anything is asked
// of the card.
PerRun<Ref<CreatorLauncher>> toolsCard, hostCard;

// Folded tools of the top bar come first, then the leading ones, each only if it is shown at this
// moment. An empty result also hides the button, whose `shown` asks for this list.
RoomTools::List HostTools() {
  RoomTools::List offered;
  if (EditMode::IsOn())  // otherwise the card "More" has them
    std::ranges::copy_if(RoomTools::Of(RoomTool::Group::Top), std::back_inserter(offered),
                         [](const KeptTool& tool) { return Hud::IsFolded(tool) && tool->IsShown(); });
  if (QueltCreatorNet::Online())
    std::ranges::copy_if(RoomTools::Of(RoomTool::Group::Leading), std::back_inserter(offered), &RoomTool::IsShown);
  return offered;
}

// As the list of things has: that one is lit then.
bool HasOwnButton(const RoomTool& tool) {
  return std::ranges::any_of(RoomTools::Of(RoomTool::Group::Rail),
                             [&](const KeptTool& button) { return Text::EqualIgnoringCase(button->id, tool.id); });
}

// The button is lit while its card is shown, and also after that for as long as a tool without a
// rail button of its own is lit.
bool AnyOpen(RoomTools::View tools, const Ref<CreatorLauncher>& card) {
  return (card && card->IsShown()) ||
         std::ranges::any_of(tools, [](const KeptTool& tool) { return tool->IsLit() && !HasOwnButton(*tool); });
}

void Toggle(Ref<CreatorLauncher>& card, Hud::Bar bar, std::string name, std::string_view titleKey,
            CreatorLauncher::Items items) {
  // The card is placed beside its button, so without one on this bar nothing is built or opened.
  Node* button = Hud::Find(bar, ButtonName);
  if (!button) return;
  if (!card) {
    card = CreatorLauncher::Make(std::move(name), titleKey);
    // Raised once per card and before it is first toggled, so that listeners can add to it in
    // time. The card of the top bar isn't announced.
    if (bar == Hud::Bar::Rail) (*QueltEditRail::LauncherBuilt)(*card);
  }
  const auto side = bar == Hud::Bar::Rail ? CreatorLauncher::Side::Right : CreatorLauncher::Side::Below;
  card->Toggle(*button->Get<Box>(), side, std::move(items));
}

}  // namespace

RoomTools::View QueltEditRail::Tools() { return RoomTools::Of(RoomTool::Group::Activities, RoomTool::Group::Content); }

bool QueltEditRail::IsOne(const RoomTool& tool) {
  // Rests on the order of the enum: a group put between these two would count as well.
  return tool.group >= RoomTool::Group::Activities && tool.group <= RoomTool::Group::Content;
}

void QueltEditRail::Add(RoomTool tool) {
  // With the id "zones" the tip becomes "creator.tools.zones.line". A tip that was given stays.
  if (tool.tip.empty()) tool.tip = "creator.tools." + tool.id + ".line";
  RoomTools::Add(std::move(tool));
}

std::string QueltEditRail::NameKeyOf(std::string_view id) {
  const KeptTool tool = RoomTools::Find(Tools(), id);
  return tool ? tool->label : "";
}

void QueltEditRail::OpenTool(std::string_view id) {
  const KeptTool tool = RoomTools::Find(Tools(), id);
  // Pressing a lit tool can close it, as the panels added by type do, so one that is already open
  // is left alone.
  if (tool && !tool->IsLit()) RoomTools::Press(tool);
}

bool QueltEditRail::StartEditing() {
  const KeptTool edit = RoomTools::Find(RoomTools::Of(RoomTool::Group::Rail), "Edit");
  if (!EditMode::IsOn() && edit && edit->IsShown()) RoomTools::Press(edit);
  // The mode is asked again because the press may not have led to editing. GoTo then opens
  // nothing.
  if (!EditMode::IsOn()) UI::QueltToasts::ShowKey("creator.tools.notHere", UI::ToastKind::Info);
  return EditMode::IsOn();
}

void QueltEditRail::GoTo(std::string_view id) {
  if (StartEditing()) OpenTool(id);
}

void QueltEditRail::CloseTool(std::string_view id) {
  const KeptTool tool = RoomTools::Find(Tools(), id);
  if (tool && tool->IsLit()) tool->close();
}

void QueltEditRail::ToggleLauncher() {
  Toggle(*toolsCard, Hud::Bar::Rail, "QueltCreatorTools", "creator.tools.title",
         [] { return RoomTools::List(Tools().begin(), Tools().end()); });
}

bool QueltEditRail::IsLauncherShown() { return *toolsCard && (*toolsCard)->IsShown(); }

void QueltEditRail::Boot() {
  RoomTools::Add({.id = ButtonName,
                  .group = RoomTool::Group::Rail,
                  .icon = "apps",
                  .tip = "creator.tools.tip",
                  .press = &QueltEditRail::ToggleLauncher,
                  .shown = [] { return EditMode::IsOn() && !Tools().empty(); },
                  .lit = [] { return AnyOpen(Tools(), *toolsCard); },
                  .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "creator.tools.title"}});
}

void QueltCreatorHud::ToggleLauncher() {
  Toggle(*hostCard, Hud::Bar::Top, "QueltRoomTools", "room.tools.title", &HostTools);
}

void QueltCreatorHud::Boot() {
  RoomTools::Add({.id = ButtonName,
                  .group = RoomTool::Group::Top,
                  .order = 9,
                  .icon = "co_present",
                  .tip = "room.tools.tip",
                  .press = &QueltCreatorHud::ToggleLauncher,
                  .shown = [] { return !HostTools().empty(); },
                  .lit = [] { return AnyOpen(RoomTools::Of(RoomTool::Group::Leading), *hostCard); },
                  .inPlay = true,
                  .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "room.tools.word"}});
}

}  // namespace Quelt::Creator
