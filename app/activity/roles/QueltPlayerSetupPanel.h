#pragma once
#include "app/activity/players/SetupWindow.h"

namespace Quelt::Creator {

class QueltOutfitPreview;

// The roles and teams of a scene, as its makers edit them: an overview, and a page for each role.
class QueltPlayerSetupPanel final : public SetupWindow<QueltPlayerSetupPanel, PlayersSetup> {
 public:
  static constexpr const char* Tool = "players";
  static void Boot();
  static void Open();
  // Adds ready-made roles or teams: "teacher", "trainer", "guide" or "teams".
  static void ExampleNow(std::string_view kind);

  // More rows on a role's page, by the features whose settings they are. The builder fills the section; its controls
  // change `Role()` and then call `Changed()`.
  enum class Tab { Look, Where, Can, Does };
  using RowBuilder = void (*)(Node& section, QueltPlayerSetupPanel& panel);
  static void AddRoleRow(Tab tab, RowBuilder build) { rows_->push_back({tab, build}); }

  PlayersSetup& Setup() { return *draft_; }
  RoleDef* Role();  // whose page is open
  void Changed(bool redraw = false) { SetupWindow::Changed(redraw); }
  const PlayersSetup& Now() const { return QueltPlayers::Setup(); }
  void Save() { QueltPlayers::SaveSetup(draft_); }
  void Closed();
  void Fill();

 private:
  friend class AssignEditor;
  friend class CopyPlayers;
  struct Row {
    Tab tab;
    RowBuilder build;
  };
  // ---- the overview
  void BuildOverview(Node& body);
  void BuildNoRoles(Node& body);
  void RoleCard(Node& grid, const RoleDef& role);
  void TeamCard(Node& grid, const TeamDef& team);
  void BuildMore(Node& body);
  void BuildOpening(Node& body);
  void AddRole();
  void AddTeam();
  void OpenRole(const std::string& id);
  void EditTeam(const std::string& id);
  Task<> DeleteTeam(std::string id);

  // ---- a role's page, in RolePage.cpp
  void BuildRole(Node& body, Node& footer);
  void BuildLook(Node& page);
  void BuildAccessories(Node& page);
  void BuildWhere(Node& page);
  void BuildCan(Node& page);
  void BuildDoes(Node& page);
  void BuildBriefing(Node& page);
  void BuildRows(Node& page, Tab tab, std::string_view noneKey);
  void ShowPreview();
  Task<> DeleteRole(std::string id);
  Task<> AddArrival();

  // ---- ready-made ones, in SetupExamples.cpp
  void Example(std::string_view kind);
  void ExampleRole(const char* key, size_t colour, bool host, const char* accessory);
  void ExampleTeam(const char* key, size_t colour);

  static inline PerRun<std::vector<Row>> rows_;
  Own<CreatorModal> team_;
  Ref<QueltOutfitPreview> preview_;
  Ref<DropDown> tags_;
  Ref<Image> dot_;      // in the colour of that role
  Ref<Node> heading_;   // its name, in the place of the window's title
  std::string role_;    // whose page is open; empty: the overview
  std::string filled_;  // whose was shown last
  std::string new_;     // the role or team that was just added
  Tab tab_ = Tab::Look;
};

// For how many there is room: a whole number up to 999. Empty, as `noneKey` says there: for any number.
void PlacesField(Node& parent, std::string_view noneKey, int places, const Action<int>& changed);

}  // namespace Quelt::Creator
