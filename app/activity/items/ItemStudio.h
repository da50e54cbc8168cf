#pragma once
#include "app/activity/items/QueltItems.h"
#include "app/making/documents/OpenDocument.h"

namespace Quelt::Creator {

// The window in which a creator says what a kind of item is. What one changes is kept by itself, and can be taken back.
class ItemStudio final : public Object {
 public:
  static constexpr size_t MostTags = 6, MostProperties = 10, LongestName = 60, LongestAbout = 400, LongestTag = 24;

  static Own<ItemStudio> Open(ItemDef def);
  // Changes a kind wherever it is by now: in the studio, or in the library. For what was on its way.
  static Task<> Change(std::string id, std::function<void(ItemDef&)> change);
  Event<> Closed;
  void Close();

  using Document = OpenDocument<ItemDef>;
  Document& document() const { return *document_; }

 private:
  const ItemDef& def() const { return document_->now(); }
  void BuildWindow();
  void Fill();
  void Build();
  void AddAbout(Node& page);
  void AddTags(Node& page);
  void AddProperties(Node& page);
  void AddProperty(Node& page, const ItemProperty& property);
  void AddGetting(Node& page);
  void AddClue(Node& page);
  void AddLook();
  template <class F>
  void Do(F change, bool redraw = true);
  template <class F>
  void DoProperty(const std::string& key, F change, bool redraw = true);
  Task<> TakePicture();
  Task<> Place();

  Own<Studio> studio_;
  Ref<Box> look_;  // the thing itself, with the way to place it
  Own<Document> document_;
  std::string language_;
  bool placing_ = false;
};

}  // namespace Quelt::Creator
