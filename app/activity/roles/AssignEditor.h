#pragma once
#include "app/activity/roles/QueltPlayerSetupPanel.h"

namespace Quelt::Creator {

// How people get their roles and teams, and who is known in advance: by address, one by one or from a file.
class AssignEditor final : public Object {
 public:
  static void Open(QueltPlayerSetupPanel& panel);
  static void Close();
  static void Renew();  // others have changed something
  struct Line {
    std::string address, role, team;
  };
  static std::vector<Line> ParseCsv(std::string_view text);

 private:
  friend class QueltPlayerSetupPanel;
  void Fill();
  void Refill();  // in the next frame: what was pressed goes with it
  Task<> FillLater();
  void ModeCard(Node& grid, const char* key, bool used, const Action<>& press);
  void AddChoices(Node& body);
  void AddPresets(Node& card);
  void AddPreset(Node& rows, const RolePreset& preset);
  bool Uses(std::string_view method) const;
  void AddPerson();
  void Import();
  Task<> Resolve(std::vector<Line> lines);
  int Merge(const std::vector<Line>& lines, const std::vector<Json>& known);

  Ref<QueltPlayerSetupPanel> panel_;
  Own<CreatorModal> modal_;
  Ref<TextField> address_;
};

}  // namespace Quelt::Creator
