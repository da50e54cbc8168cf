#include "app/room/QueltSharedHud.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Invites;
using Quelt::UI::QueltSharedHud;

void StartTogetherInvites(Start& start) {
  start.BeforeFirstScene([] {
    Scenes::Kept().Add("QueltInvites").Add<QueltInvites>();
    QueltSharedHud::Add(QueltSharedHud::Bar::Top, {.name = "Invite",
                                                   .icon = "person_add",
                                                   .tipKey = "invites.send.tip",
                                                   .press = Action<>(&QueltInviteSendSheet::Toggle),
                                                   .shown = &QueltInvites::CanInviteHere,
                                                   .lit = &QueltInviteSendSheet::IsOpen});
  });
}
