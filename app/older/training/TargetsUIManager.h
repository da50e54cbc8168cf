#pragma once
#include <array>

#include "app/interface/panels/CreatorModal.h"
#include "app/older/training/Target.h"
#include "base/Only.h"
#include "base/Task.h"

class ScrollField;
class TextField;
class UnsavedForm;

// The window in which an administrator writes training targets: a target with its time, and its steps one by one.
class TargetsUIManager final : public Component {
 public:
  static constexpr double ErrorHolds = 1, ErrorStays = 3;  // seconds: until one may go on, and until its words go
  static inline Only<TargetsUIManager> Instance;

  bool IsOpen() const { return window_ && window_->IsShown(); }
  void Open();
  void closeMenu();
  void AskToClose() { CloseOnceAsked().Forget(); }  // if nothing is lost by it

  void reloadTargets();
  void onSelectTarget(const Target& target) { BeginOnceAsked(target).Forget(); }
  void onClickAddTarget() { BeginOnceAsked({}).Forget(); }
  void onClickAddStep();
  void onClickDiscardStep();
  void onClickSaveStep();
  void onClickSaveTarget();

  void OnCreate() override { Instance = this; }
  void OnFrame() override;

 private:
  void Build();
  void BuildTarget(Node& body);
  void BuildStep(Node& body);
  enum class Form { None, Target, Step };
  void Show(Form form);
  void ClearTarget();
  void ClearStep();
  void ShowSteps();
  std::string Written() const;
  bool IsChanged() const { return window_ && Written() != before_; }
  Task<bool> SaveAll();
  Task<> CloseOnceAsked();
  Task<> BeginOnceAsked(std::optional<Target> like);
  void PlaceError(const TextField* about);
  void showErrorMessage(std::string_view key, const TextField* about = nullptr);
  void hideErrorMessage();
  void LetUse(bool can);
  std::optional<float> Minutes(const TextField& field, std::string_view missingKey);  // none: it was said why

  Own<Quelt::Creator::CreatorModal> window_;
  Ref<Node> targetUI_, stepsUI_, steps_, hint_, targets_, targetButtons_, stepButtons_;
  std::vector<Ref<Node>> columns_;  // of both forms: below a field there stands what is wrong with it
  Ref<ScrollField> myScrollField_;
  Ref<TextField> targetTitle_, targetTime_, stepTitle_, stepDescription_, stepPicture_, stepEstimatedTime_;
  Ref<Label> errorMessage_;
  std::array<Ref<Group>, 2> controls_;  // the forms, and their buttons
  Ref<UnsavedForm> form_;
  std::vector<std::string> savedSteps_;
  std::string before_;   // what stood in the form at first
  double errorAt_ = -1;  // below 0: none is shown
};
