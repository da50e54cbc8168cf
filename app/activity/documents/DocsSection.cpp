/*
 * Shows the documents and PDFs of the library, opens, copies, uploads and deletes them, and runs
 * the saving of the knowledge base being written. Build draws the list or, while editing_ is set,
 * the studio. An edit changes editing_, sets dirty_ and starts SaveSoon, whose last waiting call
 * saves through SaveNow; the store's signals come back through Follow and OnSaving. Much of this
 * waits in coroutines, so editing_, dialog_ and the user may be different after a wait and are
 * compared with what was noted before it.
 */
#include "app/activity/documents/DocsSection.h"

#include "app/activity/documents/DocBoardTab.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/studio/QueltDocsPanel.h"
#include "app/activity/documents/studio/SheetStudio.h"
#include "app/activity/documents/studio/SheetTemplates.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/HintApart.h"
#include "app/interface/panels/KindLabel.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/StudioChip.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/NewDocument.h"
#include "app/making/documents/OpenDocument.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/library/QueltLibraryFiles.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/QueltEditRail.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Waits.h"

// The list of documents, and what all editors of one share. DocsKnowledge.cpp has that of a knowledge base.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPopup;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr int DialogOrder = 29005;

// Doubles as the test for a PDF: the prefix followed by 42 gives 42, while any other id, or a rest
// that is no number, gives 0.
int PdfOf(std::string_view item) {
  constexpr std::string_view before = DocRef::PdfItem;
  return item.starts_with(before) ? Numbers::ParseInt(item.substr(before.size())).value_or(0) : 0;
}

std::string Counted(std::string_view key, size_t count) {
  return QueltLoc::Plural(key, static_cast<int>(count), {static_cast<int64_t>(count)});
}

QueltDocs::Store& Library() { return QueltDocs::Library(); }

// People read a knowledge base in their notebook, and any other document on an object.
void UseHere(const std::string& id) {
  const auto document = Library().Known(id);
  // An id the library doesn't know is taken for a PDF, since PDFs are not among its documents.
  if (document && document->IsKnowledge()) {
    QueltDocsPanel::Choose(id, true);
    return QueltEditRail::OpenTool("documents");
  }
  DocBoardTab::PutUp(document ? document->Ref() : DocRef::OfPdf(PdfOf(id)));
}

}  // namespace

void DocsSection::Boot() {
  auto section = Make<DocsSection>();
  QueltLibrary::Register(section);
  // Follow goes first: it may close a document that was deleted elsewhere, and Renew does nothing
  // while one is open.
  Library().MineChanged.Listen(section.Get(), [section = section.Get()] {
    section->Follow();
    section->Renew();
  });
  Library().SavingChanged.Listen(section.Get(), &DocsSection::OnSaving);
}

// A sheet made as a procedure is measured in steps, summed over its step blocks: two with 3 and 4
// items give 7. If it has none, or has another template, its blocks are counted, leaving out page
// breaks.
std::string DocsSection::Meta(const DocDef& document) {
  if (document.IsKnowledge())
    return Counted("docs.meta.chapters", document.chapters.size()) + " · " +
           Counted("docs.meta.docs", document.References());
  size_t steps = 0, blocks = 0;
  for (const SheetBlock& block : document.blocks) {
    if (block.t == "steps") steps += block.items.size();
    blocks += block.t != "pagebreak";
  }
  return document.sheetTemplate == "procedure" && steps ? Counted("docs.meta.steps", steps)
                                                        : Counted("docs.meta.blocks", blocks);
}

int DocsSection::Count() const {
  // Gives -1 until the person's own documents have been read, so that this can be told from an
  // empty library.
  return Library().MineRead() ? static_cast<int>(Library().Mine().size() + pdfs_.size()) : -1;
}

// ---- the list

// Another account must not see the document that the last one had open.
void DocsSection::CheckUser() {
  // Runs at the start of both Opened and Build. Unsaved changes are dropped with the document, and
  // clearing pdfsRead_ makes Build ask for the new account's PDFs.
  if (user_ == LibrarySort::Who()) return;
  user_ = LibrarySort::Who();
  editing_.reset();
  pdfs_.clear();
  browser_ = nullptr;
  dirty_ = pdfsRead_ = false;
}

// Asks for the PDFs again each time, whereas Build, which also runs on every refresh, asks just
// when they haven't been read.
void DocsSection::Opened() {
  CheckUser();
  Library().LoadMine(true).Forget();
  ReadPdfs().Forget();
}

void DocsSection::Build(Node& page) {
  CheckUser();
  Library().LoadMine().Forget();
  if (!pdfsRead_) ReadPdfs().Forget();
  if (!editing_) return List(page);
  KnowledgeStudio(page);
}

Task<> DocsSection::ReadPdfs() {
  // Set before the wait, so that a Build in the meantime doesn't start a second request.
  pdfsRead_ = true;
  std::optional<std::vector<QueltDocs::Pdf>> pdfs = co_await QueltDocs::Pdfs();
  if (!pdfs) {
    pdfsRead_ = false;  // the next look at the list asks again
    co_return;
  }
  // Only ids and titles are compared, as the list shows nothing else of a PDF. An unchanged answer
  // is stored without drawing anew, which also keeps a refresh from leading to the next.
  const bool same = std::ranges::equal(
      *pdfs, pdfs_, [](const auto& one, const auto& other) { return one.id == other.id && one.title == other.title; });
  pdfs_ = *std::move(pdfs);
  if (!same) Renew();
}

void DocsSection::Renew() {
  // While a document is open the list isn't on the page, and a redraw would only disturb the
  // studio.
  if (editing_ || !QueltLibrary::IsOpenOn(Id())) return;
  // The browser renews itself if it can; the whole page is built again where there is no browser
  // yet or it answers false.
  if (!browser_ || !browser_->Renew()) QueltLibrary::Refresh();
}

std::vector<LibraryBrowser::Item> DocsSection::Items() const {
  std::vector<LibraryBrowser::Item> items;
  for (const QueltDocs::Pdf& pdf : pdfs_)
    items.push_back({DocRef::LibraryId(DocRef::OfPdf(pdf.id)), pdf.title, "pdf", false, false});
  // Marks where one's own documents end. With 2 PDFs and 3 own documents this is 5: the own ones
  // are added at sizes 2, 3 and 4 and get true, the next at size 5 gets false. It holds only as
  // long as Here lists one's own first.
  const size_t mine = items.size() + Library().Mine().size();  // these come first
  for (const DocDef& document : Library().Here())
    items.push_back({document.id, document.Name(), document.kind, items.size() < mine});
  return items;
}

void DocsSection::List(Node& page) {
  // Made once and used again on later builds, until CheckUser drops it for another account. Its
  // callbacks therefore fetch items and state anew instead of holding copies.
  if (!browser_) {
    browser_ = Make<LibraryBrowser>(LibraryBrowser::Setup{
        .kind = DocDef::Kind,
        .titleKey = "docs.library.title",
        .newKey = "docs.newSheet",
        .newTipKey = "docs.newSheet.tip",
        .make = {this, [this] { AskNew(DocDef::Sheet); }},
        .head =
            [this](Node& row) {
              CreatorUI::Button(row, "docs.uploadPdf", ButtonVariant::Secondary, "upload_file",
                                {this, &DocsSection::UploadPdf}, ControlSize::Medium, "docs.uploadPdf.tip");
              CreatorUI::Button(row, "docs.newKb", ButtonVariant::Secondary, "folder_open",
                                {this, [this] { AskNew(DocDef::Knowledge); }}, ControlSize::Medium, "docs.newKb.tip");
            },
        .emptyIcon = "description",
        .emptyTitleKey = "docs.empty.title",
        .emptyHintKey = "docs.empty.line",
        .loadingKey = "docs.library.loading",
        .use = Action<const std::string&>(&UseHere),
        .items = [this] { return Items(); },
        .read = [] { return Library().MineRead(); },
        .failing = [] { return Library().MineFailing(); },
        .subs = {"pdf", "sheet", "knowledge"},
        .subKey = "docs.filter.",
        .card = [this](Node& place, const std::string& id) -> Box& { return Card(place, id); },
        .cell = {236, 196},
        .open = {this, &DocsSection::OpenItem},
        .duplicate = {this,
                      [](const std::string& id) {
                        // The document may have gone since the card was drawn; then nothing
                        // happens.
                        if (auto document = Library().Known(id)) Duplicate(*document).Forget();
                      }},
        .erase = [](std::string id) { return Erase(std::move(id)); }});
  }
  browser_->Build(page);
}

PictureCard DocsSection::CardBase(Node& place, std::string_view kind, std::string_view title, std::string_view meta) {
  const PictureCard made = PictureCard::Build(place, "Document", title, meta);
  KindLabel::OnPicture(made.picture, "docs.kind." + std::string(kind));
  return made;
}

namespace {
// Below the word that says its kind.
Image& AddCover(const PictureCard& card) {
  Image& cover = card.AddImage(8);
  // For a sheet the sign is made before the cover, so index 0 puts the cover beneath it as well.
  // Whoever shows a picture must therefore hide the sign.
  cover.node().SetIndex(0);
  return cover;
}

// Stands for the document until its picture is there, and where it has none.
Image& Sign(Node& well, std::string_view icon) {
  Image& sign = CreatorUI::Icon(well, icon, 48);
  sign.SetColor(LitStage::Ink);
  sign.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  return sign;
}
}  // namespace

Box& DocsSection::Card(Node& place, const std::string& id) const {
  if (const int pdf = PdfOf(id)) {
    const PictureCard made = CardBase(place, "pdf", QueltDocs::PdfName(pdf), "");
    Image& cover = AddCover(made);
    // The sign is made while the arguments are put together, so it stands before the cover is
    // asked for, and it stays if none can be shown.
    QueltPdfLibrary::Cover(pdf, cover, {&cover, [&cover, &sign = Sign(made.picture, "picture_as_pdf")](bool shown) {
                                          if (!shown) return;
                                          cover.SetColor({1, 1, 1, 1});
                                          sign.node().SetActive(false);
                                        }});
    return made.card;
  }
  const auto document = Library().Known(id);
  // An unknown document is drawn as a knowledge base without a name. This also guards the code
  // below: past the return for knowledge bases, document is certain to have a value.
  const bool knowledge = !document || document->IsKnowledge();
  const PictureCard made = CardBase(place, knowledge ? DocDef::Knowledge : DocDef::Sheet,
                                    document ? document->Name() : "", document ? Meta(*document) : "");
  Image& icon = Sign(made.picture, knowledge ? "folder_open" : "description");
  if (knowledge) return made.card;
  // The first block with a picture gives the cover; a sheet without one keeps its sign.
  const auto block = std::ranges::find_if(document->blocks, [](const auto& one) { return one.picture.has_value(); });
  if (block != document->blocks.end()) ShowCover(*block->picture, Ref(AddCover(made)), Ref(icon)).Forget();
  return made.card;
}

Task<> DocsSection::ShowCover(std::string link, Ref<Image> cover, Ref<Image> icon) {
  const Own<Sprite> picture = co_await CreatorPictures::Get(std::move(link));
  // The list may have been rebuilt while the picture was loading, so cover and icon are each
  // looked at again before use.
  if (!picture || !cover) co_return;
  cover->SetSprite(picture).SetColor({1, 1, 1, 1});
  if (icon) icon->node().SetActive(false);
}

// A PDF can only be read and one's own document is edited in place. Anything else leads to the
// offer of a copy, so that the document of another person isn't changed from here.
void DocsSection::OpenItem(const std::string& id) {
  if (const int pdf = PdfOf(id)) return DocReader::Open(DocRef::OfPdf(pdf));
  if (auto mine = Library().FindMine(id)) return Edit(*mine);
  OpenCopy(id).Forget();
}

void DocsSection::Edit(const DocDef& document) {
  document.IsKnowledge() ? Open(document) : SheetStudio::Open(document);
}

Task<> DocsSection::OpenCopy(std::string id) {
  const auto document = co_await Library().Resolve(id);
  if (!document) co_return;
  const std::string owner = co_await Library().OwnerOf(id);
  // Saying no ends it without a message; from here on it is the copy that is worked with, not the
  // document that was chosen.
  if (!co_await NewDocument::OfferCopy(document->Name(), owner)) co_return;
  const auto made = co_await QueltDocs::Duplicate(*document);
  if (!made.document) co_return QueltToasts::ShowKey("docs.createFailed", ToastKind::Error);
  Edit(*made.document);
}

// Takes the document by value, because the one open in the studio can change or close while the
// copy is being made.
Task<> DocsSection::Duplicate(DocDef document) {
  const auto made = co_await QueltDocs::Duplicate(std::move(document));
  QueltToasts::ShowKey(made.document ? "docs.duplicated" : "docs.createFailed",
                       made.document ? ToastKind::Success : ToastKind::Error);
}

Task<bool> DocsSection::Erase(std::string id) {
  co_return co_await NewDocument::Erase("docs", Ref<LibraryStore>(Library()), std::move(id));
}

// ---- a new one

void DocsSection::AskNew(std::string_view kind) {
  const bool knowledge = kind == DocDef::Knowledge;
  const std::string key = knowledge ? "docs.newKb" : "docs.newSheet";
  dialog_ = CreatorUI::MakeModal("QueltNewDoc", key + ".title", 620, 0, true, DialogOrder);
  // Closing the window and the name question share this action, so dialog_ is let go either way.
  const Action<> close(this, [this] { dialog_ = nullptr; });
  dialog_->Closing.Listen(close);
  Node& body = *dialog_->body;
  FieldName(body, "docs.name");
  TextField& field = CreatorUI::Field(body, "docs.name.placeholder",
                                      QueltLoc::Get(knowledge ? "docs.kb.defaultName" : "docs.sheet.defaultName"), {});
  // Shared by the grid, which writes it, and the answer to the name, which reads it after this
  // method has returned. It starts with the first template, which is what one gets without
  // choosing.
  auto chosen = std::make_shared<std::string>(SheetTemplates::All[0]);
  if (!knowledge) {
    FieldName(body, "docs.template");
    std::vector<std::string> keys;
    // The keys follow the order of SheetTemplates::All, because the grid answers with a position
    // that is used as an index into it. The pictures below rely on the same order.
    for (const std::string_view id : SheetTemplates::All) keys.push_back("docs.template." + std::string(id));
    const std::vector<QueltButton*> offered =
        CreatorUI::ChoiceGrid(body, "Template", {keys.begin(), keys.end()}, 0, 2,
                              {this, [chosen](int at) { *chosen = SheetTemplates::All[static_cast<size_t>(at)]; }});
    for (size_t i = 0; i < offered.size(); ++i) offered[i]->ShowPicture(SheetTemplates::Icon(SheetTemplates::All[i]));
  }
  HintApart(body, knowledge ? "docs.newKb.hint" : "docs.template.hint");
  NewDocument::AskName(*dialog_, field, "docs", close,
                       {this, [this, knowledge, chosen](const std::string& name) {
                          DocDef document;
                          document.title = LocText(name);
                          if (knowledge) {
                            document.kind = DocDef::Knowledge;
                            // A new knowledge base starts with one chapter, named in the language
                            // in use.
                            document.chapters = {{.name = LocText(QueltLoc::Get("docs.kb.firstChapter"))}};
                          } else {
                            SheetTemplates::Apply(document, *chosen, name);
                          }
                          Create(std::move(document)).Forget();
                        }});
}

Task<> DocsSection::Create(DocDef document) {
  // Noted before the wait: the person may close this dialog and open another while the document is
  // being created, and that other one must stay open.
  const Own<CreatorModal> dialog = dialog_;
  const QueltDocs::Store::Made made = co_await Library().Create(std::move(document));
  if (!made.document) co_return NewDocument::Refused(dialog_.Get(), "docs", made.reply);
  if (dialog_ == dialog) dialog_ = nullptr;
  // The browser exists only once the list has been built, and a document can be created before
  // that.
  if (browser_) browser_->Reveal(made.document->id);
  OpenItem(made.document->id);
}

void DocsSection::UploadPdf() {
  UI::QueltFilePicker::ChooseFile({this,
                                   [this](const std::vector<std::string>& paths) {
                                     const uint64_t size = Files::Size(paths.front());
                                     // Judged by size before any of it is read. A file of exactly
                                     // LargestPdf still passes.
                                     if (size == 0 || size > LargestPdf)
                                       return QueltToasts::ShowKey("docs.pdf.tooBig", ToastKind::Error);
                                     SendPdf(paths.front()).Forget();
                                   }},
                                  {}, {}, {".pdf"});
}

Task<> DocsSection::SendPdf(std::string path) {
  QueltToasts::ShowKey("docs.pdf.uploading");
  // Read through a worker with the limit given again, since the file may have grown since it was
  // measured.
  std::optional<std::string> bytes = co_await Workers::Run([path] { return Files::Read(path, LargestPdf); });
  // The name is what follows the last slash: "a/b.pdf" gives "b.pdf". Without a slash rfind gives
  // npos, adding 1 wraps to 0, and the whole path is the name.
  const QueltLibraryFiles::Stored stored = co_await QueltLibraryFiles::Store({.name = path.substr(path.rfind('/') + 1),
                                                                              .bytes = std::move(bytes).value_or(""),
                                                                              .type = "PDF",
                                                                              .mime = "application/pdf"});
  QueltToasts::ShowKey(stored ? "docs.pdf.uploaded" : "docs.pdf.uploadFailed",
                       stored ? ToastKind::Success : ToastKind::Error);
  if (!stored) co_return;
  (*QueltDocs::PdfsChanged)();
  // It belongs to the open scene, as all that is made there, and comes into view.
  const std::string item = DocRef::LibraryId(DocRef::OfPdf(IntOf(*stored, "id")));
  QueltOrganizer::Made(DocDef::Kind, item);
  // Waited for, so that the new PDF is in pdfs_ before the browser is told to reveal it.
  co_await ReadPdfs();
  if (browser_) browser_->Reveal(item);
  // ReadPdfs redraws only when the list differs, and does so before Reveal; this refresh shows the
  // result of both.
  if (!editing_ && QueltLibrary::IsOpenOn(Id())) QueltLibrary::Refresh();
}

// ---- writing

void DocsSection::Open(const DocDef& document) {
  // A copy of its own: edits stay in it until SaveNow hands it to the library.
  editing_ = document;
  // Texts are written in French or English here; with any other interface language, say German,
  // the studio starts in English.
  language_ = QueltLoc::Language() == "fr" ? "fr" : "en";
  dirty_ = warned_ = false;
  scrolled_ = {};
  QueltLibrary::Open(Id());
}

// Another device has changed what is open here. While nothing is written here, it is shown at once.
void DocsSection::Follow() {
  // Stays out of the way while there are unsaved changes or a save is not yet done, since taking
  // the library's version then would overwrite them.
  if (!editing_ || dirty_ || Library().SavingOf(editing_->id) != QueltDocs::Store::State::Done) return;
  if (Library().IsGone(editing_->id)) {
    // The exchange empties editing_ before the message is given, so the refresh below draws the
    // list.
    OpenDocument<DocDef>::SayDeleted(Library(), *std::exchange(editing_, std::nullopt));
    dialog_ = nullptr;
    if (QueltLibrary::IsOpenOn(Id())) QueltLibrary::Refresh();
    return;
  }
  const auto latest = Library().FindMine(editing_->id);
  if (!latest || latest->version <= editing_->version) return;
  const Node* selected = EventSystem::Selected();
  const auto* field = selected ? selected->Get<TextField>() : nullptr;
  // A refresh would take the field away under someone typing. Nothing is taken over yet, not even
  // the version, so a later signal can still bring the change.
  if (field && field->typing()) return;
  // Set before the comparison, so that only a difference in content counts. If 4 is open and 5
  // arrives with the same text, the number moves on and nothing is redrawn.
  editing_->version = latest->version;
  if (Record::Write(*editing_) == Record::Write(*latest)) return;  // it was ours
  editing_ = *latest;
  if (QueltLibrary::IsOpenOn(Id())) QueltLibrary::Refresh();
}

void DocsSection::Close() {
  // Has to come before the reset, because SaveNow returns at once when no document is open.
  SaveNow().Forget();
  editing_.reset();
  Library().LoadMine(true).Forget();
  QueltLibrary::Refresh();
}

// Letting go of the field comes before the save, which does nothing unless dirty_ is set. Unlike
// Close, this leaves editing_ in place, so the document is still open on coming back.
void DocsSection::Leaving() {
  Editing::EditTypingFocus::Release();  // what stands in a field counts too
  SaveNow().Forget();
}

// Needs an open document. The title and the status are remembered in title_ and status_, so that
// Rename, SaveNow and ShowStatus can change them without building the page again.
void DocsSection::StudioHead(Node& page) {
  Box& head = CreatorUI::Row(page, "Head", 10, 44);
  WayBack::Add(head, "docs.library.title", {this, &DocsSection::Close});
  Factory::Size(Factory::Divider(head, "Divider", true), 1, 28, -1, 0);
  // As readers get it: in another language, where it is missing in this one.
  Label& title = CreatorUI::Words(head, editing_->title.Get(language_), TextRole::Subheading);
  title.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  title_ = title;
  CreatorUI::IconButton(head, "Rename", "edit", "studio.rename",
                        {this,
                         [this] {
                           // The document may have been closed or deleted since this button was
                           // drawn.
                           if (!editing_) return;
                           Studio::AskName(editing_->title.Get(language_), LongestTitle, {this, &DocsSection::Rename});
                         }},
                        ControlSize::Small, ButtonVariant::Ghost);
  status_ = StudioChip::Build(head, "SavedStatus", {});
  ShowStatus();
  CreatorUI::Spring(head);
  LanguageRow::Add(head, language_, {this, [this](const std::string& code) {
                                       // The texts on the page depend on the language, so the page
                                       // is built again; the document itself doesn't change and
                                       // isn't marked as such.
                                       language_ = code;
                                       QueltLibrary::Refresh();
                                     }});
  using Entry = QueltContextMenu::Item;
  const auto offer = [this]() -> std::vector<Entry> {
    return {Entry::Keyed("list.duplicate", "library_add", {this, [this] { Duplicate(*editing_).Forget(); }}),
            Entry::Line(), Entry::Keyed("common.delete", "delete", {this, [this] { DeleteOpen().Forget(); }}, true)};
  };
  CreatorUI::MoreMenu(head, offer, "list.more.tip", ControlSize::Medium);  // as high as the way back
  QueltLibrary::CloseGap(head);
}

void DocsSection::Rename(const std::string& name) {
  if (!editing_) return;
  // Sets the title in the language being written and leaves the other ones as they are.
  editing_->title.Set(language_, name);
  if (title_) title_->SetText(name);
  Changed();
}

// A text that is missing in this language is shown as readers will get it: in another one.
void DocsSection::ShowInstead(TextField& field, const LocText& text) {
  auto* hint = dynamic_cast<Label*>(field.placeholder());
  // A text that is empty in every language leaves the usual hint. Tags are off, so that what a
  // person wrote appears as written.
  if (hint && !text.IsEmpty()) hint->SetTags(false).SetText(text.Get(language_));
}

// To be called after each edit of editing_. Without dirty_ neither SaveNow would save the edit nor
// Follow hold back a newer version.
void DocsSection::Changed() {
  dirty_ = true;
  ShowStatus();
  SaveSoon().Forget();
}

Task<> DocsSection::SaveSoon() {
  // Each change makes the earlier waits void. Three quick ones might get 6, 7 and 8; the first two
  // wake to find 8 and stop, and the third saves them all at once.
  const int change = ++changes_;
  co_await RealSeconds(SaveAfter);
  if (change == changes_) co_await SaveNow();
}

Task<> DocsSection::SaveNow() {
  // The exchange comes last, so the mark is cleared only when a save really follows. The check of
  // the user keeps one account's document from being saved under another.
  if (!editing_ || user_ != LibrarySort::Who() || !std::exchange(dirty_, false)) co_return;
  const std::string id = editing_->id;
  const QueltDocs::Store::Saved saved = co_await Library().Save(*editing_);
  DocPages::Drop(DocRef::OfSheet(id));
  // During the wait the person may have closed the document or opened another, which must not
  // receive this one's id and version.
  const bool open = editing_ && editing_->id == id;
  if (saved.beside) QueltToasts::ShowKey("docs.save.beside", ToastKind::Warning, 8);
  if (open && saved.document) {
    // Only id, version and, for a copy saved beside, the title are taken over. The rest of
    // editing_ may hold edits made during the save; these have set dirty_ again and wait for their
    // own save.
    editing_->id = saved.document->id;
    editing_->version = saved.document->version;
    if (saved.beside) {
      editing_->title = saved.document->title;
      if (title_) title_->SetText(editing_->title.Get(language_));
    }
  } else if (!saved.document && saved.reply.reason != "deleted") {
    QueltToasts::ShowKey("docs.save.failed", ToastKind::Error);
    // Marked as unsaved again, so that the next change or leaving the page tries once more. If the
    // document is no longer open, the mark is left as it is, for it may belong to another.
    dirty_ = dirty_ || open;
  }
  ShowStatus();
}

void DocsSection::OnSaving(const std::string& id) {
  if (!editing_ || editing_->id != id) return;
  // The warning is given once for each opening, as Open resets warned_. The exchange is reached
  // only in the waiting state, so other states don't use it up.
  if (Library().SavingOf(id) == QueltDocs::Store::State::Waiting && !std::exchange(warned_, true))
    QueltToasts::ShowKey("docs.save.waiting", ToastKind::Warning, 6);
  ShowStatus();
}

void DocsSection::ShowStatus() {
  if (!status_ || !editing_) return;
  using State = QueltDocs::Store::State;
  const State state = Library().SavingOf(editing_->id);
  // Waiting and sending go before unsaved changes: someone who types during a save sees that save
  // first, and the changed sign once it is over.
  if (dirty_ && state != State::Waiting && state != State::Sending) {
    status_->Say("edit", "docs.status.changed", ColorRole::Warning);
    return status_->LetPress(false);
  }
  status_->Say(state == State::Waiting ? Studio::KeptHere : state == State::Sending ? Studio::Saving : Studio::Saved);
}

Task<bool> DocsSection::AskDelete(std::string name) {
  // Held in locals, so that the texts live until the question is answered.
  const std::string title = QueltLoc::Get("docs.delete.title"), yes = QueltLoc::Get("docs.delete.confirm"),
                    no = QueltLoc::Get("common.cancel"), body = QueltLoc::Get("docs.delete.body", {name});
  co_return co_await QueltPopup::Ask(
      {.title = title, .message = body, .confirm = yes, .cancel = no, .destructive = true}) == UI::Answer::Yes;
}

Task<> DocsSection::DeleteOpen() {
  // Needs an open document. The id is kept, because editing_ may be empty or another document once
  // the person has answered.
  const std::string id = editing_->id;
  // Erase runs only after a yes, and the message below comes only if it succeeded.
  if (!co_await AskDelete(editing_->Name()) || !co_await Erase(id)) co_return;
  QueltToasts::ShowKey("docs.gone");
  // Follow may have closed the document already on the store's signal, or another one may be open
  // by now; that one must stay.
  if (!editing_ || editing_->id != id) co_return;
  editing_.reset();
  dirty_ = false;
  QueltLibrary::Refresh();
}

}  // namespace Quelt::Creator
