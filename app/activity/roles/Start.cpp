/*
 * Starts the parts of the activity that deal with roles and adds one room tool, whose press has
 * three outcomes. A host who isn't on a headset gets the board, a leader without a host is asked
 * whether to begin, and the rest get the role picker. The tool's visibility is worked out from the
 * same conditions as its press, so the two have to change together. Setup runs in two stages, on
 * loading and after the first scene.
 */
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/DrawnPieces.h"
#include "app/activity/roles/OwnFigure.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltHostView.h"
#include "app/activity/roles/QueltNameBadge.h"
#include "app/activity/roles/QueltOpeningScreen.h"
#include "app/activity/roles/QueltOutfit.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/roles/RoleBlocks.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/QueltAvatarStudio.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

namespace {

bool OpensBoard() { return QueltPlayers::HostsHere() && !DeviceManager::IsHeadset(); }

// Without a host, anybody can begin a session that gives out the roles.
bool MayBegin() {
  // All four must hold: no host here, this device leads, no session has started, and roles are
  // given out on start.
  return !QueltPlayers::HostsHere() && QueltPlayers::Leads() && !QueltPlayers::SessionStarted() &&
         QueltPlayers::Setup().assign.when == AssignRules::OnStart;
}

void AskToBegin() {
  Quelt::UI::QueltPopup::Ask(QueltLoc::Get("players.host.start"), QueltLoc::Get("players.host.start.tip"),
                             QueltLoc::Get("players.host.start"), QueltLoc::Get("common.cancel"), Action<>([] {
                               // Asked again on confirming, because the session may have started
                               // or the lead may have moved while the question was open.
                               if (MayBegin()) QueltPlayers::StartTheSession();
                             }));
}

// The order matters: the board comes before beginning, and the picker is what remains. The picker
// branch doesn't check whether changing roles is allowed; the tool's shown condition does that.
void Press() {
  if (OpensBoard()) return QueltHostView::Open();
  if (MayBegin()) return AskToBegin();
  QueltRolePicker::OpenToChange();
}

// A host's board of the people; everybody else's way to another role, where the scene allows it.
void AddTool() {
  RoomTools::Add({.id = "players",
                  .group = RoomTool::Group::Leading,
                  .order = 1,
                  .icon = "groups",
                  .label = "players.hud.tip",
                  .tip = "room.tools.players.line",
                  .press = &Press,
                  .shown =
                      [] {
                        // A scene with teams but no roles shows the tool only for the board or for
                        // beginning, since the picker has nothing to offer there. With neither
                        // roles nor teams it stays hidden, even for a host.
                        const PlayersSetup& setup = QueltPlayers::Setup();
                        return (setup.HasRoles() || setup.HasTeams()) &&
                               (OpensBoard() || MayBegin() ||
                                (setup.HasRoles() && setup.assign.change == AssignRules::ChangeFromMenu));
                      },
                  .wrist = {.row = RoomTool::OnWrist::Row::Extras, .label = "players.setup.roles"}});
}

}  // namespace

void StartActivityRoles(Start& start) {
  start.Loaded([] {
    QueltAvatarStudio::ShowWorn = [](Node& plate) { OwnFigure::Make(plate, OwnFigure::View::Large).Move("anim:wave"); };
    QueltRolePicker::Boot();
    QueltBriefingCard::Boot();
    QueltNameBadge::Boot();
    QueltOpeningScreen::Boot();
    QueltOutfit::Boot();
    DrawnPieces::Register();
    RegisterRoleBlocks();
  });
  start.AfterFirstScene([] {
    QueltPlayerSetupPanel::Boot();
    AddTool();
  });
}
