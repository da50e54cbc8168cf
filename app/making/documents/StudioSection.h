#pragma once
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/Studio.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/LibraryBrowser.h"
#include "app/making/documents/NewDocument.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltLibraryStore.h"
#include "app/making/documents/QueltOrganizer.h"

namespace Quelt::Creator {

// A section of the library whose documents open in a window of their own. The feature says how a card looks, and what a
// new document needs. All texts begin with `texts`: "quiz".
//
//   class QuizzesSection final : public StudioSection<QuizzesSection, QuizDef, QuizStudio> { ... };
template <class Section, std::derived_from<ILibraryDoc> Def, class Window>
class StudioSection : public ILibrarySection {
 public:
  using Store = QueltLibraryStore<Def>;
  using Made = typename Store::Made;

  static Section& Current() {
    if (!*current_) *current_ = ::Make<Section>();
    return **current_;
  }
  static void Boot() {
    Section& section = Current();
    QueltLibrary::Register(*current_);
    StudioSection& self = section;
    self.store().MineChanged.Listen(&section, [&self] { self.Renew(); });
  }

  void Open(Def document, bool fromSpace = false) {
    if (studio_) studio_->Close();
    studio_ = Window::Open(std::move(document));
    studio_->Closed.Listen(this, [this, fromSpace] {
      if (fromSpace || *Studio::ByCross) QueltLibrary::Close();
      EndStudio();
    });
  }
  // In the library's window. Whoever wasn't there goes straight back to the space.
  static void OpenAny(const std::string& id) {
    StudioSection& self = Current();
    self.OpenOrCopy(id,
                    [&self](const Def& document) {
                      const bool fromSpace = !QueltLibrary::IsOpen();
                      QueltLibrary::Open(std::string(Def::Kind));
                      self.Open(document, fromSpace);
                    })
        .Forget();
  }
  Window* studio() const { return studio_.Get(); }  // none while only the list is shown

  // ---- what the menu of an open document offers
  Task<> DuplicateOpen() {
    const Ref<Window> open = studio_.Get();
    open->document().Save().Forget();
    const auto copy = co_await MakeCopy(open->document().now());
    if (!copy) co_return;
    UI::QueltToasts::ShowKeyWith(Key("duplicate.done"), UI::ToastKind::Success, {copy->Name()});
    if (open) Open(*copy);
  }
  Task<> DeleteOpen() {
    const Ref<Window> open = studio_.Get();
    const std::string id = open->document()->id, name = open->document()->Name();
    const std::string title = UI::QueltLoc::Get(Key("delete.title")), yes = UI::QueltLoc::Get("common.delete"),
                      no = UI::QueltLoc::Get("common.cancel"), line = UI::QueltLoc::Get(Key("delete.body"), {name});
    const UI::Answer answer = co_await UI::QueltPopup::Ask(
        {.title = title, .message = line, .confirm = yes, .cancel = no, .destructive = true});
    if (answer != UI::Answer::Yes || !open || !co_await Erase(id)) co_return;
    UI::QueltToasts::ShowKeyWith(Key("delete.done"), UI::ToastKind::Success, {name});
    if (!open) co_return;
    open->document().Drop();
    open->Close();
  }

  std::string_view Id() const override { return Def::Kind; }
  std::string_view TitleKey() const override { return title_; }
  int Count() const override { return store().MineRead() ? static_cast<int>(store().Mine().size()) : -1; }
  int CountHere() {
    return static_cast<int>(std::ranges::count_if(
        store().Here(), [](const auto& mine) { return QueltOrganizer::BelongsHere(Def::Kind, mine.id); }));
  }
  void Opened() override {
    if (user_ != LibrarySort::Who()) {  // what somebody else had open is none of the next one's business
      user_ = LibrarySort::Who();
      EndStudio();
      browser_ = nullptr;
    }
    store().LoadMine(true).Forget();
  }
  void CloseStudio() override {
    if (studio_) studio_->Close();
  }
  void Leaving() override {
    if (studio_) studio_->document().Save().Forget();
  }
  void Build(Node& page) override {
    store().LoadMine().Forget();
    if (!browser_) browser_ = ::Make<LibraryBrowser>(Describe());
    browser_->Build(page);
  }

 protected:
  explicit StudioSection(std::string texts) : texts_(std::move(texts)), title_(texts_ + ".library.title") {}

  virtual Store& store() const = 0;
  virtual Task<Made> Copy(Def document) = 0;
  virtual Box& Card(Node& place, const Def& document) const = 0;
  void AskNew() override = 0;
  virtual std::string SortOf(const Def&) const { return {}; }
  virtual bool ShowsList() const { return true; }   // while no editor is open
  virtual void Complete(LibraryBrowser::Setup&) {}  // what this list has beyond the usual
  virtual Task<bool> Erase(std::string id) {        // says why it can't
    co_return co_await NewDocument::Erase(texts_, Ref<LibraryStore>(store()), std::move(id));
  }

  // The dialog for a new one: begins with its name, and ends by calling `create` with it.
  TextField& StartDialog(std::string name, float width) {
    constexpr int Order = 29005;
    dialog_ = CreatorUI::MakeModal(std::move(name), Key("new.title"), width, 0, true, Order);
    dialog_->Closing.Listen(this, [this] { dialog_ = nullptr; });
    Box& named = CreatorUI::Column(*dialog_->body, "Name", 8);
    CreatorUI::Label(named, "list.new.name", TextRole::BodySmall, ColorRole::TextSecondary);
    const std::string usual = Key("new.defaultName");
    return CreatorUI::Field(named, usual, UI::QueltLoc::Get(usual), {});
  }
  void EndDialog(TextField& name, const Action<const std::string&>& create) {
    NewDocument::AskName(*dialog_, name, texts_, {this, [this] { dialog_ = nullptr; }}, create);
  }
  Task<typename Store::Typed> Create(Def blank) {  // none where it says why it can't
    const Own<CreatorModal> dialog = dialog_;
    const Made made = co_await store().Create(std::move(blank));
    if (!made.document) {
      NewDocument::Refused(dialog_.Get(), texts_, made.reply);
      co_return nullptr;
    }
    if (dialog_ == dialog) dialog_ = nullptr;
    if (!QueltLibrary::IsOpenOn(Id())) QueltLibrary::Open(Id());  // its editor stands there
    Reveal(made.document->id);
    Open(*made.document);
    co_return made.document;
  }

  void Reveal(const std::string& id) {  // the next time the list is built
    if (browser_) browser_->Reveal(id);
  }

  Own<CreatorModal> dialog_;

 private:
  // What it still waits for may hold it in memory. It must not write into its old text then: one may have opened the
  // document again, and that would make a copy.
  void EndStudio() {
    const Own<Window> closing = std::exchange(studio_, nullptr);
    if (!closing) return;
    closing->document().End();
    closing->End();
  }
  std::string Key(std::string_view of) const { return texts_ + "." + std::string(of); }

  void Renew() {
    if (!QueltLibrary::IsOpenOn(Id()) || !ShowsList()) return;
    if (!browser_ || !browser_->Renew()) QueltLibrary::Refresh();
  }

  LibraryBrowser::Setup Describe() {
    LibraryBrowser::Setup setup{
        .kind = Def::Kind,
        .titleKey = title_,
        .newKey = Key("new"),
        .newTipKey = Key("new.tip"),
        .make = {this, [this] { AskNew(); }},
        .emptyIcon = std::string(Icon()),
        .emptyTitleKey = Key("empty.title"),
        .emptyHintKey = Key("empty.hint"),
        .loadingKey = Key("library.loading"),
        .items =
            [this] {
              std::vector<LibraryBrowser::Item> items;
              const size_t mine = store().Mine().size();  // these come first
              for (const Def& document : store().Here())
                items.push_back({document.id, document.Name(), SortOf(document), items.size() < mine});
              return items;
            },
        .read = [this] { return store().MineRead(); },
        .failing = [this] { return store().MineFailing(); },
        .card = [this](Node& place, const std::string& id) -> Box& {
          const auto known = store().Known(id);
          return Card(place, known ? *known : Def());
        },
        .open = {this,
                 [this](const std::string& id) {
                   OpenOrCopy(id, [this](const Def& document) { Open(document); }).Forget();
                 }},
        .duplicate = {this,
                      [this](const std::string& id) {
                        if (const auto known = store().Known(id)) MakeCopy(*known).Forget();
                      }},
        .erase = [this](std::string id) { return Erase(std::move(id)); }};
    Complete(setup);
    return setup;
  }

  // One's own are changed, and those of others who let their co-creators do so. Of the rest one can have a copy.
  Task<> OpenOrCopy(std::string id, std::function<void(const Def&)> open) {
    typename Store::Typed document = store().FindMine(id);
    if (document) co_return open(*document);
    document = co_await store().Resolve(id);
    if (!document) co_return;
    bool mayChange = false;
    if constexpr (requires { document->settings.coCreatorsCanEdit; }) mayChange = document->settings.coCreatorsCanEdit;
    if (!mayChange) {
      const std::string owner = co_await store().OwnerOf(id);
      if (!co_await NewDocument::OfferCopy(document->Name(), owner)) co_return;
      document = co_await MakeCopy(*document);
    }
    if (document) open(*document);
  }

  // Says why it can't.
  Task<typename Store::Typed> MakeCopy(Def document) {
    const Made made = co_await Copy(std::move(document));
    if (!made.document) UI::QueltToasts::ShowKey(Key("createFailed"), UI::ToastKind::Error);
    co_return made.document;
  }

  static inline PerRun<Own<Section>> current_;
  std::string texts_, title_;
  Own<Window> studio_;
  Own<LibraryBrowser> browser_;
  std::string user_ = LibrarySort::Who();
};

}  // namespace Quelt::Creator
