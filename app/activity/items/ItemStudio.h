#pragma once
#include "app/activity/items/QueltItems.h"
#include "app/interface/panels/Studio.h"

namespace Quelt::Creator {

// The window in which a creator says what a kind of item is. What is changed is kept by itself.
class ItemStudio final : public Object {
 public:
  static constexpr float SaveAfter = 1.2f;  // seconds without a further change
  static void Open(const ItemDef& def);

  static constexpr size_t MostTags = 6, MostProperties = 10, LongestName = 60, LongestAbout = 400, LongestTag = 24;

 private:
  void Begin(const ItemDef& def);
  void Fill();
  void Build();
  void AddAbout(Node& page);
  void AddTags(Node& page);
  void AddProperties(Node& page);
  void AddProperty(Node& page, size_t index);
  void AddGetting(Node& page);
  void AddClue(Node& page);
  void AddLook();
  template <class F>
  void Change(F change, bool redraw = true);
  Task<> SaveSoon();
  Task<> Save();
  void HearSaving(const std::string& id);
  void Close();
  void Undo(std::vector<ItemDef>& from, std::vector<ItemDef>& to);
  Task<> TakePicture();
  Task<> Place();
  Task<> Delete();

  Own<Studio> studio_;
  ItemDef def_;
  std::vector<ItemDef> before_, after_;  // for undo and redo
  std::string language_;
  bool dirty_ = false;
  int changes_ = 0;
};

}  // namespace Quelt::Creator
