#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/making/templates/NewActivity.h"
#include "app/making/templates/QueltSceneTemplates.h"

namespace Quelt::Creator {

// The window in which a creator fills the open scene in one step: with a ready-made activity, or from a scene that was
// kept as a template. Here such templates are also saved, given to others and deleted.
class QueltRecipes final : public Object {
 public:
  static constexpr float Width = 980, Height = 760;
  static constexpr int SaveOrder = CreatorUI::ModalOrder + 5;
  using Saved = QueltSceneTemplates::Saved;

  // A ready-made activity. Its texts stand under "ideas.<id>" and "ideas.<id>.line".
  struct Idea {
    std::string id, icon;
    bool whole = false;              // for a whole lesson, not one thing in it
    std::vector<std::string> needs;  // the blocks in its scripts: without them it isn't offered
    Task<bool> (*make)(Own<NewActivity> activity, std::string id);
  };
  static void Add(Idea idea) { ideas_->push_back(std::move(idea)); }
  static const std::vector<Idea>& All() { return *ideas_; }
  static std::vector<Idea> Offered();

  static void Open();
  static void Close();
  static bool IsOpen();
  static void AskToSave();  // the open scene as a template
  static void Boot();       // tells whoever begins to edit an empty scene that there are ready-made activities

 private:
  static inline PerRun<std::vector<Idea>> ideas_;
  using Steps = std::vector<NewActivity::Next>;
  void AddIdeas(std::string_view titleKey, bool whole);
  Task<> ShowSaved();
  void AddCard(Node& grid, const Saved& scene);
  Task<> ChangeVisibility(Saved scene);
  Task<> AskToDelete(Saved scene);
  Task<> AskToUse(Saved scene);
  Task<> Use(Saved scene);
  Task<> Use(Idea idea);
  void Begin(const std::string& name);
  void Done(const std::string& name, bool worked, const Steps& next, bool tight = false);
  void Clear(const std::string& name);  // to what became of using it

  Own<CreatorModal> modal_;
  Ref<Node> saved_;         // what lists the saved scenes
  bool busy_ = false;       // until then the window stays
  Ref<const Object> room_;  // in which an idea is under way
};

}  // namespace Quelt::Creator
