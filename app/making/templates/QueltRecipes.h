#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/templates/QueltSceneTemplates.h"

namespace Quelt::Creator {

// The window in which a creator fills the open scene in one step: from a scene that was kept as a template. Here such
// templates are also saved, given to others and deleted.
class QueltRecipes final : public Object {
 public:
  static constexpr float Width = 980, Height = 760;
  static constexpr int SaveOrder = CreatorUI::ModalOrder + 5;
  using Saved = QueltSceneTemplates::Saved;

  static void Open();
  static void Close();
  static bool IsOpen();
  static void AskToSave();  // the open scene as a template

 private:
  Task<> ShowSaved();
  void AddCard(Node& grid, const Saved& scene);
  Task<> ChangeVisibility(Saved scene);
  Task<> AskToDelete(Saved scene);
  Task<> AskToUse(Saved scene);
  Task<> Use(Saved scene);
  void Done(const std::string& name, bool worked);
  void Clear(const std::string& name);  // to what became of using it

  Own<CreatorModal> modal_;
  bool busy_ = false;  // until then the window stays
};

}  // namespace Quelt::Creator
