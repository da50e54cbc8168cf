// Ready-made roles and teams, named in every language.
#include "app/activity/roles/QueltAccessories.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/notices/QueltToasts.h"

namespace Quelt::Creator {

// Works without the panel being on screen beforehand: Open has to come first because Example runs
// on instance_ and fills the draft, and Close follows once the draft has changed.
void QueltPlayerSetupPanel::ExampleNow(std::string_view kind) {
  Open();
  instance_->Example(kind);
  Close();
}

// Adds to the draft and replaces nothing, so asking twice gives the roles or teams twice. A kind
// that isn't one of the three named ones gets the two teams.
void QueltPlayerSetupPanel::Example(std::string_view kind) {
  if (kind == "teacher") {
    ExampleRole("players.example.teacher", 1, true, "lanyard");
    ExampleRole("players.example.student", 0, false, nullptr);
  } else if (kind == "trainer") {
    ExampleRole("players.example.trainer", 6, true, "lanyard");
    ExampleRole("players.example.trainee", 3, false, nullptr);
  } else if (kind == "guide") {
    ExampleRole("players.example.guide", 4, true, "badge");
    ExampleRole("players.example.visitor", 3, false, nullptr);
  } else {
    ExampleTeam("players.example.teamBlue", 1);
    ExampleTeam("players.example.teamOrange", 6);
    draft_->assign.teams = AssignRules::Auto;
  }
  // Only the kinds that added roles switch role assignment to Auto; the teams branch has set its
  // own rule and leaves this one alone.
  if (kind == "teacher" || kind == "trainer" || kind == "guide") draft_->assign.roles = AssignRules::Auto;
  // Called once, after both entries and the assignment rule are in the draft.
  Changed(true);
  UI::QueltToasts::ShowKey("players.setup.exampleAdded", UI::ToastKind::Success);
}

// The key gives the name and, with ".desc" added, the description. The colour is an index into the
// palette and isn't checked here, so it must be in range.
void QueltPlayerSetupPanel::ExampleRole(const char* key, size_t colour, bool host, const char* accessory) {
  RoleDef role;
  role.id = PlayersSetup::NewId(QueltLoc::Get(key));
  role.color = CreatorUI::Palette[colour];
  role.name = UI::InEveryLanguage(key);
  role.desc = UI::InEveryLanguage(std::string(key) + ".desc");
  role.host = host;
  // A host isn't counted, the others are: the teacher gets false, the student true.
  role.can.counted = !host;
  // With a null or unknown accessory the outfit's accessories stay as they were by default.
  if (accessory && QueltAccessories::Get(accessory)) role.outfit.accessories = {accessory};
  draft_->roles.push_back(std::move(role));
}

void QueltPlayerSetupPanel::ExampleTeam(const char* key, size_t colour) {
  TeamDef team;
  team.id = PlayersSetup::NewId(QueltLoc::Get(key));
  team.color = CreatorUI::Palette[colour];
  team.name = UI::InEveryLanguage(key);
  draft_->teams.push_back(std::move(team));
}

}  // namespace Quelt::Creator
