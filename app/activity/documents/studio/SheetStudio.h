#pragma once
#include "app/activity/documents/DocPages.h"
#include "app/making/documents/OpenDocument.h"

namespace Quelt::Creator {

class SheetDetails;

// The window in which a sheet is written: what one can add, the page as people will read it, and what was chosen there.
class SheetStudio final : public Object {
 public:
  using Draft = OpenDocument<DocDef>;
  static void Open(const DocDef& sheet);
  static SheetStudio& Current();  // the one that is open
  ~SheetStudio() override;

  Draft& draft() const { return *draft_; }
  const DocDef& sheet() const { return **draft_; }
  const std::string& language() const { return language_; }
  Studio& window() const { return *window_; }
  const SheetBlock* Selected() const;
  void Select(const std::string& block);  // empty: the sheet itself
  Event<> Looked;                         // at something else, or in another language

  void AddBlock(std::string_view type);
  void MoveBlock(int step);
  void DeleteBlock();
  void Turn(int page);

 private:
  void BuildWindow(const DocDef& sheet);
  void BuildList();
  void BuildStage();
  void ShowName();
  void DrawPage();
  void Check();
  void SetLanguage(const std::string& code);
  Task<> ApplyTemplate(std::string id);
  void DoubleBlock();
  void Preview();
  Task<> Duplicate();
  Task<> Delete();
  void Close();

  Own<Studio> window_;
  Own<Draft> draft_;
  Own<SheetDetails> details_;
  Ref<Box> preview_;
  Ref<ScrollView> scroll_;  // of the page, on phones
  Ref<Label> pageLabel_;
  DocPages::View view_;
  std::string language_;
  int page_ = 1;
};

}  // namespace Quelt::Creator
