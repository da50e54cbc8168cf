/*
 * Sets up roles and teams and shoots every window that deals with them, first as the creator and
 * then as a player or host. One test clicks through the setup panel by hand; the other writes the
 * setup in code and fills the room, to see the boards with a full class. Both wait until
 * QueltPlayers::Setup shows the saved roles, since later steps pick roles from it by index.
 */
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltHostView.h"
#include "app/activity/roles/QueltNameBadge.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Learners.h"

using namespace Quelt::Creator;

namespace {

void Press(Visitor& mila, std::string_view window, std::string_view button) {
  // The button is looked for inside its window, as a key like "common.done" is used in more than
  // one. Both must be there, because what is found is dereferenced.
  mila.stage.Click(*mila.stage.Find(window).Find(button));
}

}  // namespace

// A creator begins with "teacher and students", dresses a role, and says who gets what. Then the class comes.
PICTURE("roles") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Picture::Edit(mila);
  mila.Run(1);
  QueltPlayerSetupPanel::Open();
  Picture::Save(mila, "roles-empty");
  mila.stage.Click("players.example.teacherStudents");
  // The example brings two roles, and roles[0] is used below, so they have to arrive first.
  mila.Until([] { return QueltPlayers::Setup().roles.size() == 2; }, 5);
  mila.stage.Click("players.setup.addTeam");
  Picture::Save(mila, "roles-team");
  Press(mila, "QueltTeamEditor", "common.done");
  Picture::Save(mila, "roles-overview");
  mila.stage.Click("Role_" + QueltPlayers::Setup().roles[0].id);
  Picture::Save(mila, "roles-look");
  for (const char* piece : {"Acc_cap", "Acc_hivis"}) {
    Picture::Press(mila, piece);
    mila.Run(0.5);
  }
  Picture::Save(mila, "roles-dressed");
  // Tab 0, the look, already has its pictures, so i runs from 1 to 3 and the names are where, can
  // and does. The first name only keeps the indexes in step.
  for (int i = 1; i < 4; ++i) {
    mila.stage.Click("Tabs/Choice" + std::to_string(i));  // by name: the window may build them again meanwhile
    Picture::Save(mila, std::string("roles-") + std::vector{"look", "where", "can", "does"}[static_cast<size_t>(i)]);
  }
  mila.stage.Click("Head/Back");
  mila.Run(0.3);
  mila.stage.Click("players.setup.howTheyGet");
  Picture::Save(mila, "roles-assign");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Picture::Save(mila, "roles-assign-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  Press(mila, "QueltAssign", "common.done");
  QueltPlayerSetupPanel::Close();
  // Editing is switched off first, so that the pictures from here on show the room as players have
  // it.
  QueltEditPresenter::Instance->Session().SetEditing(false);
  mila.Run(1);
  QueltRolePicker::OpenToChange();
  Picture::Save(mila, "roles-picker");
  QueltRolePicker::Close();
  QueltBriefingCard::ShowPreview(QueltPlayers::Setup().roles[0]);
  Picture::Save(mila, "roles-briefing");
  mila.stage.Click("players.briefing.start");
  QueltNameBadge::Show("");
  Picture::Save(mila, "roles-badge");
  mila.stage.Click("players.badge.ok");
  QueltHostView::Open();
  Picture::Save(mila, "roles-board");
}

// A class of 20 on the host's board and on a phone, which also shows who one may be.
PICTURE("class") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Draft<PlayersSetup> draft = QueltPlayers::Edit();
  for (const char* name : {"Guide", "Astronomer", "Pilot", "Journalist"}) {
    RoleDef role;
    // Id and colour are the same palette entry, taken at the number of roles so far: 0 for Guide
    // up to 3 for Journalist. Each role thus gets an id of its own.
    role.id = role.color = std::string(CreatorUI::Palette[draft->roles.size()]);
    role.name.Set("en", name);
    // The list is empty only for the first role, so Guide alone is the host.
    role.host = draft->roles.empty();
    draft->roles.push_back(role);
  }
  for (const char* name : {"Mars", "Venus"}) {
    TeamDef team;
    team.id = name;
    team.name.Set("en", name);
    // Teams start four entries further on, at 4 and 5, after those the four roles use.
    team.color = std::string(CreatorUI::Palette[draft->teams.size() + 4]);
    draft->teams.push_back(team);
  }
  draft->assign.roles = draft->assign.teams = AssignRules::Auto;
  draft->assign.when = AssignRules::OnStart;
  QueltPlayers::SaveSetup(draft);
  // The session may not start before the saved roles are in place, or there would be nothing to
  // give out.
  mila.Until([] { return QueltPlayers::Setup().HasRoles(); }, 5);
  Learners learners(mila);
  // With the visitor, 19 learners make the class of 20.
  learners.Come(19);
  QueltPlayers::StartTheSession();
  // Roles are given out when the session starts. The board is opened only when nobody in the room
  // is without one.
  learners.Until([] {
    return std::ranges::none_of(QueltCreatorNet::EveryoneNow(),
                                [](const RoomPlayer* one) { return QueltPlayers::RoleOf(one).empty(); });
  });
  QueltHostView::Open();
  Picture::Save(mila, "roles-class");
  // The board is closed before the screen changes and opened again afterwards, so that it is built
  // for the phone.
  QueltHostView::Close();
  Picture::SetSize({844, 390});
  Picture::OnDevice(true);
  mila.Run(1);
  QueltHostView::Open();
  Picture::Save(mila, "roles-class-phone");
  QueltHostView::Close();
  QueltRolePicker::OpenToChange();
  Picture::Save(mila, "roles-picker-phone");
  QueltRolePicker::Close();
  QueltBriefingCard::ShowPreview(QueltPlayers::Setup().roles[1]);
  Picture::Save(mila, "roles-briefing-phone");
  // The device setting is put back to desktop at the end, as it was only meant for the phone
  // pictures.
  Picture::OnDevice(false);
}
