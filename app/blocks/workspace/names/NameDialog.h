#pragma once
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorModal.h"

// Asks for the name of something new for the blocks, and what else it needs. One is open at a time.
class NameDialog : public Object {
 public:
  static void Close();

 protected:
  // Shows the dialog, unless the page can't be changed now.
  static void Open(const Own<NameDialog>& dialog, std::string name, std::string_view titleKey,
                   std::string_view lineKey);
  virtual void Fill(Node& body) = 0;  // below the name
  virtual void Create(const std::string& key) = 0;
  // With its name above it, and as high as the fields of other windows.
  static Quelt::UI::QueltFieldRefs Field(Node& body, std::string name, std::string_view labelKey);
  void Submit();

 private:
  Own<Quelt::Creator::CreatorModal> modal_;
  Ref<Quelt::UI::QueltField> name_;
};
