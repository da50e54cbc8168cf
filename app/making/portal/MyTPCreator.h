#pragma once
#include <memory>

#include "app/backend/records/Spaces.h"
#include "app/interface/widgets/QueltTagField.h"
#include "app/making/portal/PortalForm.h"
#include "engine/interface/controls/DropDown.h"

// The form in which one makes a space, or changes one's own.
class MyTPCreator final : public PortalForm {
 public:
  static constexpr int MostTags = 3;
  static constexpr float LongestPause = 30;  // seconds between two attempts at the categories
  Ref<TextField> tags;
  Ref<DropDown> categoryDropDown;
  std::vector<TPCategory> categories;
  std::shared_ptr<SimpleTP> updateTPData;  // none while a new one is made

  void ActivateCreate();
  void ActivateUpdate(const std::shared_ptr<SimpleTP>& space);
  void ClearAllFields();
  void OnClickCreateTP();
  void OnClickUpdateTP();
  void OnClickReturn();

 protected:
  std::string Written() const override;

 private:
  void Open(bool making);
  void AskForCategories();
  Task<> GetCategories();
  void SetCategories();
  void ChooseCategory(const std::string& id);
  bool CheckFields(bool isUpdate);
  void SendAll();
  Task<> Send(TPCreation request, int turn);
  void Created(const TPCreation& request, const std::string& id);
  std::string category_;  // the chosen one's id, also before the list is here
  bool asking_ = false;
  int sent_ = 0;  // what an earlier opening sent is answered too late
};
