#pragma once
#include "app/activity/documents/QueltDocs.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/PictureCard.h"
#include "app/making/documents/QueltLibrary.h"

namespace Quelt::Creator {

// The documents in the library window: sheets, knowledge bases and PDFs. A knowledge base is written in place of the
// list, a sheet in a window of its own.
class DocsSection final : public ILibrarySection {
 public:
  static constexpr float SaveAfter = 2;  // seconds without a further change
  static constexpr size_t LongestTitle = 80, LargestPdf = 50 << 20;

  std::string_view Id() const override { return DocDef::Kind; }
  std::string_view TitleKey() const override { return "docs.library.title"; }
  std::string_view Icon() const override { return "description"; }
  int Count() const override;
  void Build(Node& page) override;
  bool InStudio() const override { return editing_.has_value(); }
  void Opened() override;
  void Leaving() override;

  static std::string Meta(const DocDef& document);  // how much is in it
  static PictureCard CardBase(Node& place, std::string_view kind, std::string_view title, std::string_view meta);
  // As soon as it is known: the PDF of a colleague is in no list of one's own.
  static Task<> ShowName(Ref<Label> label, std::string reference);
  void Open(const DocDef& document);
  void Close();
  static Task<bool> AskDelete(std::string name);
  static Task<bool> Erase(std::string id);
  static void Boot();

 private:
  // ---- the list
  void List(Node& page);
  void Renew();
  void Follow();
  void CheckUser();
  std::vector<LibraryBrowser::Item> Items() const;
  Box& Card(Node& place, const std::string& id) const;
  static Task<> ShowCover(std::string link, Ref<Image> cover, Ref<Image> icon);
  Task<> ReadPdfs();
  void OpenItem(const std::string& id);
  void Edit(const DocDef& document);
  Task<> OpenCopy(std::string id);
  void AskNew() override { AskNew(DocDef::Sheet); }
  void AskNew(std::string_view kind);
  Task<> Create(DocDef document);
  void UploadPdf();
  Task<> SendPdf(std::string path);

  // ---- writing
  void StudioHead(Node& page);
  void Rename(const std::string& name);
  void ShowInstead(TextField& field, const LocText& text);
  void Changed();
  Task<> SaveSoon();
  void OnSaving(const std::string& id);
  Task<> SaveNow();
  void ShowStatus();
  Task<> DeleteOpen();
  static Task<> Duplicate(DocDef document);

  // ---- a knowledge base
  void KnowledgeStudio(Node& page);
  void Chapter(Node& row, size_t index);
  Task<> PickDocument(size_t chapter);
  std::vector<std::pair<std::string, std::string>> Candidates() const;
  void Offer(const std::vector<std::pair<std::string, std::string>>& candidates);
  void Add(const std::string& reference);

  std::optional<size_t> adding_;   // the chapter that gets a document
  std::optional<DocDef> editing_;  // a copy: the list has what is kept
  std::string language_, user_ = LibrarySort::Who();
  bool dirty_ = false, pdfsRead_ = false, warned_ = false;
  bool addedChapter_ = false;  // it comes into view
  int changes_ = 0;
  Vector2 scrolled_;
  std::vector<QueltDocs::Pdf> pdfs_;
  Own<LibraryBrowser> browser_;
  Own<CreatorModal> dialog_;
  Ref<class StudioChip> status_;
  Ref<Label> title_;
  Ref<ScrollView> chapters_;
};

}  // namespace Quelt::Creator
