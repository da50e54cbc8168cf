#include "app/network/UnsavedForm.h"

#include "app/interface/questions/QueltPopup.h"
#include "app/network/UnsavedWork.h"
#include "base/PerRun.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::Answer;

namespace {

PerRun<std::vector<UnsavedForm*>> forms;

// They stay in memory while they are saved, which may close their page.
std::vector<Own<UnsavedForm>> Changed() {
  std::vector<Own<UnsavedForm>> changed;
  for (UnsavedForm* form : *forms) {
    if (form->isChanged()) changed.emplace_back(form);
  }
  return changed;
}

// Waits some seconds for a form to be saved. After that the person may leave; the answer may still come.
Task<bool> Within(Task<bool> saving) {
  constexpr double Patience = 15;  // seconds
  for (const double until = Clock::RealTime() + Patience; !saving.Done() && Clock::RealTime() < until;)
    co_await NextFrame();
  co_return saving.Done() && saving.Result();
}

Task<bool> SaveForms() {
  for (const Own<UnsavedForm>& form : Changed()) {
    if (!form->Ended() && !co_await Within(form->save())) co_return false;
  }
  co_return true;
}

}  // namespace

void UnsavedForm::Boot() {
  UnsavedWork::Add({.name = "forms", .count = [] { return Changed().size(); }, .save = &SaveForms});
}

void UnsavedForm::OnCreate() { forms->push_back(this); }
void UnsavedForm::OnDestroy() { std::erase(*forms, this); }

Task<bool> UnsavedForm::MayClose() {
  if (!isChanged()) co_return true;
  const Answer answer = co_await UnsavedWork::AskToSave(1);
  if (Ended() || answer == Answer::Other) co_return !Ended();
  co_return answer == Answer::Yes&& co_await Within(save());
}
