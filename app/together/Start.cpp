#include "app/room/QueltSharedHud.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/together/QueltPeopleHub.h"
#include "app/together/QueltSocialUi.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "app/together/friends/QueltSocialRunner.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Social;
using Quelt::UI::QueltSharedHud;

void StartTogether(Start& start) {
  start.BeforeFirstScene([] {
    Scenes::Kept().Add("QueltSocialUi").Add<QueltSocialUi>();
    QueltSharedHud::Add(QueltSharedHud::Bar::Top,
                        {.name = "Friends",
                         .icon = "group",
                         .tipKey = "people.room.tip",
                         .press = Action<>(&QueltPeopleHub::Toggle),
                         .shown = [] { return QueltSocialRunner::SignedIn() && QueltRoomPeople::Count() > 0; },
                         .lit = &QueltPeopleHub::IsOpen,
                         .number = &QueltRoomPeople::Count,
                         .badge = &QueltSocialUi::Waiting});
    QueltWristMenu::AddTile({.id = "people",
                             .icon = "group",
                             .label = "people.title",
                             .press = Action<>([] {
                               if (!QueltPeopleHub::IsOpen()) QueltPeopleHub::Open();
                               QueltWristMenu::Instance->OpenPage(LentPanel::OfModal(
                                   "people.title", &QueltPeopleHub::Modal, Action<>(&QueltPeopleHub::Close), 0.72f));
                             }),
                             .staysOpen = true,
                             .row = QueltWristMenu::Row::Talk});
  });
}
