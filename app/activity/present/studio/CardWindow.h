#pragma once
#include "app/activity/stage/PresentBlock.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The window in which a creator writes a title card. Beside the fields stands the card as a screen shows it.
class CardWindow final : public Object {
 public:
  static void Open(const std::string& card);
  static bool IsOpen();

 private:
  static inline PerRun<Own<CardWindow>> window_;
  void Close();
  void Build();
  void Fill();
  void AddWords(Node& column, const CardDef& card);
  void AddShown(Node& column, const CardDef& card);
  void AddSound(Node& column, const CardDef& card);
  void AddPreview(Node& row);
  static Own<Texture> RoomBehind();
  void AddFooter();
  const CardDef* Card() const;
  void Change(const std::function<void(CardDef&)>& change);
  void Show(CardDef card);  // in the preview, as who reads the language that is written
  void TryIt();
  void Delete();

  Own<CreatorModal> modal_;
  std::string id_, language_;
  Ref<Node> frame_;
  Own<Texture> room_;  // as the creator sees it: cards lie over one
};

}  // namespace Quelt::Creator
