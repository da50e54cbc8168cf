#pragma once
#include "app/activity/clues/ClueDef.h"
#include "base/data/Draft.h"

namespace Quelt::Creator {

struct ClueCategory {
  std::string id;
  LocText name;
  std::string color = "#22D3EE";
  FIELDS(id, name, color)
};

// What learners get to investigate with: a part of the scene's setup of players.
struct KitSettings {
  static constexpr const char *Notebook = "notebook", *Camera = "camera", *Scanner = "scanner",
                              *Calculator = "calculator";
  static constexpr std::array<std::string_view, 4> Tools{Notebook, Camera, Scanner, Calculator};
  static constexpr const char *Personal = "personal", *PerTeam = "team";   // notebook
  static constexpr const char *FromStart = "start", *ByScript = "script";  // available

  std::vector<std::string> tools;  // none: there is no kit
  std::string notebook = Personal;
  int photos = 20;  // that each may take in a session
  std::string available = FromStart;
  bool keep = false;             // a personal notebook goes on in the next session
  bool emptyCategories = false;  // are shown too
  std::vector<ClueCategory> categories;
  std::vector<ClueDef> clues;  // that scripts give; they have no place in the space
  FIELDS(tools, notebook, photos, available, keep, emptyCategories, categories, clues)

  bool Has(std::string_view tool) const;
  const ClueCategory* Category(std::string_view id) const [[clang::lifetimebound]];

  // The settings of the open scene. None if it has no setup of players, or one without a kit.
  static const KitSettings* Now();
  static Draft<KitSettings> Edit();             // `auto draft = KitSettings::Edit(); draft->keep = true;`
  static void Save(Draft<KitSettings>& draft);  // writes only what was changed in the draft
  static void Boot();
};

}  // namespace Quelt::Creator
