#pragma once
#include "app/blocks/language/PageDocument.h"
#include "app/blocks/language/values/Variable.h"
#include "base/PerRun.h"

// Variables by name, in the order in which they were added. Names are compared letter by letter; one that is taken
// gets a number: "Score (2)".
class VariableTable : public Object {
 public:
  Event<> OnVariablesUpdated;  // the list, not a value
  std::string pageId;          // before the first variable comes

  Variable& AddVariable(const std::string& key, int defaultValue);
  Variable& AddVariable(const std::string& key, VariableType type, std::string_view defaultValue = "0");
  void Add(const std::vector<UnifiedVariable>& stored);  // those that aren't here yet
  // The same list as a newer copy of the page has it. What stays keeps its value, as far as its type allows.
  void Become(const std::vector<UnifiedVariable>& stored);
  std::string ResolveUniqueKey(const std::string& key) const;
  std::string Rename(const std::string& oldKey, const std::string& newKey);  // the name it has now, or none
  void RemoveVariable(std::string_view key);
  Variable* GetVariableByKey(std::string_view key) const;
  const std::vector<Own<Variable>>& GetAllVariables() const { return variables_; }
  std::vector<Own<Variable>> GetVariablesByType(VariableType type) const;
  void ResetAllToDefault();
  std::vector<UnifiedVariable> Stored() const;

  // Rises with every change of any list: whoever keeps a variable that he found by its name looks again.
  static inline PerRun<uint32_t> Version{1u};

 protected:
  virtual bool OfScene() const = 0;
  virtual void Changed();
  std::vector<Own<Variable>> variables_;

 private:
  Variable& Keep(Own<Variable> variable);
};

// The variables of one page.
class VariablesManager final : public VariableTable {
 public:
  static VariablesManager& Instance();  // of the page that is open, or an empty one
  static void SetCurrent(VariablesManager* manager);
  static void Forget() { current_ = Own<VariablesManager>(); }
  static inline PerRun<Event<VariablesManager*>> GlobalVariablesChanged;  // of any page; none: another one is open

 private:
  bool OfScene() const override { return false; }
  void Changed() override;
  static PerRun<Own<VariablesManager>> current_;
};

// The variables that all pages of the scene share.
class SceneVariablesManager final : public VariableTable {
 public:
  static constexpr std::string_view ReservedPageId = ReservedPageIds::SceneScope;
  SceneVariablesManager() { pageId = ReservedPageId; }
  static SceneVariablesManager& Instance();
  static void Forget() { instance_ = Own<SceneVariablesManager>(); }
  void Clear();
  static inline PerRun<Event<SceneVariablesManager*>> AnyUpdated;

 private:
  bool OfScene() const override { return true; }
  void Changed() override;
  static PerRun<Own<SceneVariablesManager>> instance_;
};

// What scripts changed and the room hasn't heard yet. It is told once a frame, and before a script does anything else
// that others notice. Whoever keeps the room in step says how: `VariableNews::Tell = {this, &Sync::TellVariables}`.
struct VariableNews {
  Own<Variable> variable;
  bool set;                                                             // to what it is now; else it only grew
  double added;                                                         // by so much
  static inline PerRun<Action<const std::vector<VariableNews>&>> Tell;  // none: nobody needs to hear of it
  static void Flush();
  static void Forget(Variable& variable);  // something newer was heard of it

  // Puts all variables of a page, or of the scene, back to their defaults: through the room, if somebody says how.
  static inline PerRun<Action<const std::string&>> TellReset;
  static void Reset(VariableTable& table, const std::string& pageId);
};

// A variable as people choose it: by its name, with "[Scene] " before those of the scene. One that moved from the page
// to the scene, or back, is still found.
struct VariableLabel {
  static constexpr std::string_view ScenePrefix = "[Scene] ";
  static bool IsSceneLabel(std::string_view label) { return label.starts_with(ScenePrefix); }
  static std::string Of(const Variable& variable);
  static std::string_view StripPrefix(std::string_view label [[clang::lifetimebound]]);
  static Variable* Resolve(std::string_view label, const VariablesManager* page);  // none: of the open page
};
