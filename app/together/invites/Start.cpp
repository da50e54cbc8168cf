/*
 * Before the first scene, puts the component that keeps the invitations on a node among the kept
 * scenes, and adds a button to the top tools that opens and closes the sheet for sending one.
 */
#include "app/room/QueltSharedHud.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Invites;
using Quelt::UI::QueltSharedHud;

void StartTogetherInvites(Start& start) {
  start.BeforeFirstScene([] {
    Scenes::Kept().Add("QueltInvites").Add<QueltInvites>();
    RoomTools::Add({.id = "Invite",
                    .group = RoomTool::Group::Top,
                    .icon = "person_add",
                    .label = "invites.send.button",
                    .tip = "invites.send.tip",
                    .press = &QueltInviteSendSheet::Toggle,
                    .shown = &QueltInvites::CanInviteHere,
                    .lit = &QueltInviteSendSheet::IsOpen});
  });
}
