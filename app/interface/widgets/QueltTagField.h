#pragma once
#include "app/interface/focus/QueltField.h"

namespace Quelt::UI {

// Collects short words as chips below the field in which they are typed.
class QueltTagField final : public Component {
 public:
  int max = 3, longest = 30, shortest = 2;
  Ref<TextField> input;
  Event<> Changed;

  static QueltTagField* On(TextField* input, int max);
  std::vector<std::string> Tags() const;  // with the word that is still being typed, if it may be one
  std::string PendingProblem() const;     // of that word; empty for none
  void Set(const std::vector<std::string>& words);
  void Clear() { Set({}); }
  void Remove(std::string_view word);
  static bool ClaimsEnter();  // Enter ends a tag in this frame, and submits no form

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;

 private:
  void Wire();
  std::string Clean(std::string_view word) const;
  bool Has(std::string_view word) const;
  std::string ProblemOf(const std::string& word) const;  // of one that is clean and new
  bool Add(std::string_view word);
  void Commit(const std::string& text);
  void Typed(const std::string& text);
  void Submitted(const std::string& text);
  void Left(const std::string& text) { Commit(text); }
  Routine Refocus();
  void Draw();

  std::vector<std::string> tags_;
  Ref<Node> chips_;
  Ref<QueltField> field_;
  bool wired_ = false;
  int64_t focusedOn_ = -10;
};

}  // namespace Quelt::UI
