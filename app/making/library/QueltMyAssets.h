/*
 * Declares the page of a person's own files and the small component that opens its menu from empty
 * space. Cards reach the page through the overrides of QueltAssetPage, and drags are passed
 * straight on to the carry. The page keeps what is wanted (place, kind, words) apart from what is
 * shown (entries, looks), and the dirty flag links the two.
 */
#pragma once
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/panels/NothingHere.h"
#include "app/interface/widgets/lists/CreatorShelf.h"
#include "app/making/library/AssetCards.h"
#include "app/making/library/AssetCarry.h"
#include "app/making/library/QueltCatalogueSearch.h"
#include "base/Only.h"

namespace Quelt::UI {

// The page of a person's own files: folders, files and uploads as cards, a path of places, a search and kinds to choose
// from.
class QueltMyAssets final : public QueltAssetPage {
 public:
  static constexpr const char* TabName = "MyAssets";
  static constexpr size_t Placeholders = 8;  // cards that wait for the first files
  static constexpr float StateEvery = 0.25f, StepWidest = 300;
  static inline Only<QueltMyAssets> live;

  static void Build(Node& page);
  static void Open();
  void Go(AssetPlace place);
  void Filter(std::optional<QueltObjectKinds::Kind> only);
  void Search(const std::string& words);
  const AssetPlace& place() const { return place_; }
  // Rebuilt whenever the page was dirty, so references and indexes into it last only until the
  // next late frame.
  const std::vector<AssetEntry>& entries() const { return entries_; }
  std::string Parent() const;  // in which new folders and files come

  // ---- for its cards
  void Paint(QueltAssetCard& card) override;
  void Menu(QueltAssetCard& card, Vector2 screenPoint) override;
  void Pressed(QueltAssetCard& card) override;
  // Folders of kinds, uploads and waiting cards stay where they are: they stand for nothing that
  // could be moved to a folder.
  bool CanCarry(QueltAssetCard& card) override {
    return AssetCards::FileOf(card) || card.mode == QueltAssetCard::Mode::Folder;
  }
  void BeginCarry(QueltAssetCard& card, PointerEvent& event) override { carry_->Begin(card, event); }
  void Carry(QueltAssetCard&, PointerEvent& event) override { carry_->Move(event); }
  void EndCarry(QueltAssetCard&, PointerEvent&) override { carry_->End(); }
  // Cheap enough to call for any piece of news, as the rebuild waits for the late frame.
  void Stale() override { dirty_ = true; }
  void MenuOnSpace(Vector2 screenPoint);
  void UploadFiles();

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;

 private:
  void BuildHead();
  void BuildChips();
  void BuildBody();
  void BuildFooter();
  void Restart();
  void Relabel();
  void FolderMoved(const std::string& from, const std::string& to);
  void Present();
  void FillCard(Node& cell, size_t entry);
  void ShowPath();
  Box& Step(const std::string& words, bool here, const Action<>& go);
  void Separator();
  void ShowFilters();
  void ShowEmpty();
  void ShowFooter();
  void LeaveNothing();
  std::string Counted() const;

  AssetPlace place_;
  // Without a value all kinds are shown.
  std::optional<QueltObjectKinds::Kind> only_;
  // Kept trimmed, so empty means that no search is on.
  std::string words_;
  // Must exist before the page is enabled, since OnEnable hands it to FileChanged.
  Own<AssetListing> listing_;
  std::vector<AssetEntry> entries_;
  // What the cards need to know about the page as a whole; set before the shelf is shown.
  AssetCards::Page looks_;
  // True from the start, so the first late frame fills the shelf without being asked.
  bool dirty_ = true;
  // The clock time from which card states and the footer are refreshed again.
  double nextState_ = 0;

  Ref<AssetCarry> carry_;
  Ref<Quelt::Creator::CreatorShelf> shelf_;
  Ref<ScrollView> scroll_;
  Ref<class QueltLazyList> lazy_;
  Ref<QueltCatalogueSearch> search_;
  Ref<Box> path_;
  Ref<ProgressBar> footerBar_;
  Ref<Label> count_, footerWords_;
  Ref<Node> filters_, footer_;
  Ref<Quelt::Creator::NothingHere> nothing_;
  // The entry without a kind stands for all of them.
  std::vector<std::pair<std::optional<QueltObjectKinds::Kind>, Ref<QueltButton>>> chips_;
};

// The empty room between the cards has a menu too.
class QueltAssetSpace final : public Component, public ClickHandler {
 public:
  Ref<QueltMyAssets> page;
  void OnPointerClick(PointerEvent& event) override {
    // Only the right button opens the menu, and only while the page still exists.
    if (page && event.button == PointerEvent::Right) page->MenuOnSpace(event.position);
  }
};

}  // namespace Quelt::UI
