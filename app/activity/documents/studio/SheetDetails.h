#pragma once
#include "app/activity/documents/DocDef.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class SheetStudio;

// The settings of the block that is chosen in the studio of sheets, or of the sheet itself.
class SheetDetails final : public Object {
 public:
  explicit SheetDetails(SheetStudio& studio);
  static bool Misses(const SheetBlock& block, const std::string& language);  // words that are there in another one

 private:
  void Build();
  void Fill();
  void Follow();
  std::string Shape() const;  // another one needs other controls

  void AddBlock(Node& page, const SheetBlock& block);
  void AddRead(Node& page, const SheetBlock& block);
  void AddPicture(Node& page, const SheetBlock& block, const char* key);
  void AddLanguagePicture(Node& page, const SheetBlock& block);
  void AddTable(Node& page, const SheetBlock& block);
  void AddSteps(Node& page, const SheetBlock& block);
  void AddItem(Node& page, const SheetBlock& block);
  void AddSheet(Node& page);
  void AddAudio(Node& page);

  // A field for one of the block's texts, which `of` finds. What is typed is kept as it is typed.
  using Find = std::function<LocText*(SheetBlock& block)>;
  TextField& Words(Node& row, const std::string& place, const char* hintKey, const Find& of, float lines = 0);
  void Change(const std::function<void(SheetBlock&)>& change);  // of the chosen block
  // For what comes later, when another may be chosen.
  void ChangeBlock(const std::string& id, const std::function<void(SheetBlock&)>& change);

  Ref<SheetStudio> studio_;
  std::string shape_, shown_;
};

}  // namespace Quelt::Creator
