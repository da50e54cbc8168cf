/*
 * Runs the window in which one sheet is edited: a list of block types and templates, the page as
 * drawn, and a panel for what is chosen. Edits to the sheet go through draft_->Do; the draft's
 * Changed event leads to DrawPage, which lays out view_ anew, and its Calm event to Check, which
 * collects what is still missing. The chosen block is kept as an id in the draft, so it stays
 * chosen when the vector of blocks shifts. Looked tells listeners that the choice or the language
 * is another one. Close saves a dirty draft and then destroys the studio.
 */
#include "app/activity/documents/studio/SheetStudio.h"

#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/DocsSection.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/studio/SheetDetails.h"
#include "app/activity/documents/studio/SheetTemplates.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/InLine.h"
#include "app/space/media/PdfControls.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

// A longer name is cut to this as it is typed.
constexpr size_t LongestTitle = 80;
// Owns the studio, and is empty while none is open. Close ends a studio by moving it out of here.
PerRun<Own<SheetStudio>> open;

QueltButton& ListButton(Node& list, std::string name, std::string_view key, std::string_view icon,
                        const Action<>& press, std::string_view tipKey = {}) {
  QueltButton& button = CreatorUI::Button(list, key, ButtonVariant::Ghost, icon, press, ControlSize::Medium, tipKey);
  button.node().name = std::move(name);
  Factory::FillWidth(button);
  if (auto* row = button.node().Get<RowLayout>()) row->SetAlign(Align::MiddleLeft);
  return button;
}

}  // namespace

// Stands here because the header only declares SheetDetails, and destroying details_ needs the
// whole type.
SheetStudio::~SheetStudio() = default;

void SheetStudio::Open(const DocDef& sheet) {
  // The earlier studio closes first, while it is still the one in the holder; Close compares the
  // two before it lets go. The new one is stored before BuildWindow runs, so Current() already
  // answers during the building.
  if (*open) (*open)->Close();
  open = Make<SheetStudio>();
  (*open)->BuildWindow(sheet);
}

// Needs a studio that is open: before Open and after Close the holder is empty.
SheetStudio& SheetStudio::Current() { return **open; }

void SheetStudio::BuildWindow(const DocDef& sheet) {
  // An interface in French begins with the French texts, one in another language with the English
  // ones.
  language_ = QueltLoc::Language() == "fr" ? "fr" : "en";
  window_ = Studio::Make("QueltSheetStudio", {.backKey = "docs.library.title"});
  draft_ = Make<Draft>(QueltDocs::Library(), *window_, "docs.");
  draft_->Open(sheet);
  window_->Closing.Listen(this, &SheetStudio::Close);
  window_->Dropped.Listen(Action<>(this, [this] { Select({}); }));
  // The condition for the commands that act on a block. It looks the block up whenever it is
  // called, so it follows the choice.
  const auto chosen = [this] { return Selected() != nullptr; };
  window_->Let(Studio::Preview, {this, &SheetStudio::Preview});
  window_->Let(Studio::Add, {this, [this] { AddBlock(SheetBlock::Text); }});
  window_->Let(Studio::Up, {this, [this] { MoveBlock(-1); }}, chosen);
  window_->Let(Studio::Down, {this, [this] { MoveBlock(1); }}, chosen);
  window_->Let(Studio::Double, {this, &SheetStudio::DoubleBlock}, chosen);
  window_->Let(Studio::Remove, {this, &SheetStudio::DeleteBlock}, chosen);
  using Item = QueltContextMenu::Item;
  window_->SetMore([this]() -> std::vector<Item> {
    return {Item::Keyed("list.duplicate", "library_add", {this, [this] { Duplicate().Forget(); }}), Item::Line(),
            Item::Keyed("common.delete", "delete", {this, [this] { Delete().Forget(); }}, true)};
  });
  BuildList();
  BuildStage();
  // Comes after the window and the draft, because the panel gets this studio and its accessors
  // dereference both.
  details_ = Make<SheetDetails>(*this);
  draft_->Changed.Listen(this, &SheetStudio::DrawPage);
  draft_->Calm.Listen(this, &SheetStudio::Check);
  // The whole document may be another one now, so the name, the page, the check and the panel all
  // start again.
  draft_->Replaced.Listen(this, [this] {
    ShowName();
    DrawPage();
    Check();
    Looked();
  });
  ShowName();
  Check();
  window_->Show(true);
  DrawPage();
}

void SheetStudio::BuildList() {
  Node& list = window_->list();
  CreatorUI::Overline(list, "docs.studio.addBlock");
  for (const std::string_view type : SheetBlock::Types) {
    const std::string key = "docs.block." + std::string(type);
    ListButton(list, "Add_" + std::string(type), key, SheetTemplates::IconOf(type),
               {this, [this, type] { AddBlock(type); }}, key + ".tip");
  }
  CreatorUI::Overline(list, "docs.studio.templates");
  for (const std::string_view id : SheetTemplates::All) {
    ListButton(list, "Template_" + std::string(id), "docs.template." + std::string(id), SheetTemplates::Icon(id),
               {this, [this, id] { ApplyTemplate(std::string(id)).Forget(); }});
  }
  if (!DeviceManager::IsMobile()) UI::RowsInLine(list, 8);  // there their grounds are seen
  // Compares with the label as shown, so one searches in the language of the interface. Rows
  // without a button, such as the headings, stay only while nothing is typed.
  window_->search().changed.Listen(Action<const std::string&>(this, [this](const std::string& typed) {
    for (Node* row : window_->list().node().children()) {
      const auto* button = row->Get<QueltButton>();
      row->SetActive(button ? CreatorUI::Finds(button->label->text(), typed) : typed.empty());
    }
  }));
}

void SheetStudio::BuildStage() {
  // The pager starts 12 above the lower edge and is 60 high, so it ends at 72; the 84 kept free
  // there leave a gap of 12 to the page.
  constexpr float Side = 24, Below = 84;
  Node& stage = window_->stage();
  if (UI::QueltPhoneSize::IsPhone()) {  // as a whole, it would be too small to be read and pressed
    CreatorUI::List list = CreatorUI::Scroll(stage, "Scroll");
    list.view.node().Need<Box>().Fill(Side, Below, Side, 0);
    list.content.node().Get<ColumnLayout>()->SetPadding({0, 0, Side, Side});
    // Set on phones alone, so DrawPage takes an empty scroll_ to mean that the page is shown as a
    // whole.
    scroll_ = list.view;
    preview_ = Factory::Rect(list.content, "Preview");
  } else {
    preview_ = Factory::Rect(stage, "Preview").Fill(Side, Below, Side, Side);
  }
  Image& dock = Factory::Panel(stage, "Pager", ColorRole::SurfaceRaised, 16);
  dock.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 12}).SetSize({230, 60});
  Factory::Row(dock, 8, {8, 8, 8, 8}, Align::MiddleCenter);
  CreatorUI::IconButton(dock, "Prev", PdfControls::Sign(false), "docs.reader.prev.tip",
                        {this, [this] { Turn(page_ - 1); }});
  ::Label& label = CreatorUI::Words(dock, "", TextRole::BodyStrong);
  label.SetAlign(AlignX::Center, AlignY::Middle).SetWrap(false);
  Factory::Size(label, 90, 24, 0);
  pageLabel_ = label;
  CreatorUI::IconButton(dock, "Next", PdfControls::Sign(true), "docs.reader.next.tip",
                        {this, [this] { Turn(page_ + 1); }});
}

void SheetStudio::ShowName() {
  window_->SetName(DocPages::Say(sheet().title, language_, sheet().Name()),
                   Action<const std::string&>(this, [this](const std::string& typed) {
                     // Changes the title in the language being edited and leaves the other one.
                     // ShowName then puts back the name as it was kept, which may be shorter than
                     // what was typed.
                     draft_->Do([&](DocDef& open) { open.title.Set(language_, Text::Cut(typed, LongestTitle)); });
                     ShowName();
                   }));
}

// ---- the page

void SheetStudio::DrawPage() {
  view_ = DocPages::Layout(sheet(), language_, view_);
  // Callers may ask for a page that does not exist: with two pages, 0 becomes 1 and 3 becomes 2.
  // The same line helps when a deletion makes the sheet shorter. The clamp needs a page count of
  // at least 1.
  page_ = std::clamp(page_, 1, view_->PageCount());
  DocPages::Draw(*preview_, view_, page_,
                 {.fit = true,
                  .grows = bool(scroll_),
                  .pick = {this, [this](const SheetBlock& block) { Select(block.id.value_or("")); }},
                  .picked = draft_->selected});
  // On phones the chosen block may lie outside the visible part. The layout is updated first,
  // since the boxes were drawn just now and scrolling needs their final places.
  if (const Node* frame = scroll_ ? preview_->node().Find("Picked") : nullptr) {
    Layout::Update();
    scroll_->Show(*frame->parent()->Get<Box>(), 12);
  }
  UI::LocalizedText::Say(pageLabel_.Get(), "docs.reader.pageShort",
                         {static_cast<int64_t>(page_), static_cast<int64_t>(view_->PageCount())});
}

void SheetStudio::Turn(int page) {
  page_ = page;
  DrawPage();
}

// The pointer leads into the vector of blocks and is good only until the next edit; what comes
// after one must go by the id. Null means that the sheet itself is chosen, or that the id is no
// longer there.
const SheetBlock* SheetStudio::Selected() const {
  const auto known = std::ranges::find(sheet().blocks, draft_->selected, &SheetBlock::id);
  return draft_->selected.empty() || known == sheet().blocks.end() ? nullptr : &*known;
}

void SheetStudio::Select(const std::string& block) {
  // A repeated choice must not end the typing or make the panel look again.
  if (draft_->selected == block) return;
  // Typing ends while the former block is still the chosen one.
  draft_->EndTyping();
  draft_->selected = block;
  DrawPage();
  Looked();
}

void SheetStudio::SetLanguage(const std::string& code) {
  if (language_ == code) return;
  // Ends the typing before the language changes, so that it is closed under the language it was
  // meant for.
  draft_->EndTyping();
  language_ = code;
  ShowName();
  Check();
  DrawPage();
  Looked();
}

// ---- blocks

// It is in sight, wherever it comes.
void SheetStudio::AddBlock(std::string_view type) {
  SheetBlock block = SheetTemplates::NewBlock(sheet(), type);
  const std::string id = *block.id;
  const SheetBlock* before = Selected();
  // The place right after the chosen block, or the end if none is chosen. With A, B, C and A
  // chosen, the distance is 0 and the new block goes to 1: A, new, B, C.
  const size_t at = before ? static_cast<size_t>(before - sheet().blocks.data()) + 1 : sheet().blocks.size();
  draft_->Do([&](DocDef& open) {
    open.blocks.insert(open.blocks.begin() + static_cast<ptrdiff_t>(at), std::move(block));
    // Chosen within the edit, so that a drawing that follows it already frames the new block.
    draft_->selected = id;
  });
  // Looks in view_ after the edit, as the earlier layout does not know this id. A page of 0 means
  // that the block was not found on one.
  if (const int page = view_->PageOf(id); page && page != page_) Turn(page);
}

void SheetStudio::MoveBlock(int step) {
  const SheetBlock* block = Selected();
  if (!block) return;
  const ptrdiff_t at = block - sheet().blocks.data(), to = at + step;
  // The first block cannot go up nor the last one down: of three blocks, the one at 2 would go to
  // 3, which is the size, and nothing happens.
  if (to < 0 || to >= std::ssize(sheet().blocks)) return;
  const std::string id = draft_->selected;
  draft_->Do(
      [&](DocDef& open) { std::swap(open.blocks[static_cast<size_t>(at)], open.blocks[static_cast<size_t>(to)]); });
  if (const int page = view_->PageOf(id); page && page != page_) Turn(page);
}

void SheetStudio::DoubleBlock() {
  const SheetBlock* block = Selected();
  if (!block) return;
  // Copied before the edit, because inserting may move the vector's memory and leave `block`
  // dangling. The copy needs an id of its own, since choosing, deleting and finding the page go by
  // it.
  SheetBlock copy = *block;
  const std::string id = sheet().NewBlockId();
  copy.id = id;
  const ptrdiff_t at = block - sheet().blocks.data() + 1;
  draft_->Do([&](DocDef& open) {
    open.blocks.insert(open.blocks.begin() + at, std::move(copy));
    draft_->selected = id;
  });
  if (const int page = view_->PageOf(id); page && page != page_) Turn(page);
}

void SheetStudio::DeleteBlock() {
  if (!Selected()) return;
  draft_->Do([&](DocDef& open) {
    // The id is compared during the erasing, so it may be cleared only afterwards.
    std::erase_if(open.blocks, [&](const SheetBlock& block) { return block.id == draft_->selected; });
    draft_->selected.clear();
  });
}

// The id is taken by value because the coroutine may wait for an answer long after its caller has
// returned.
Task<> SheetStudio::ApplyTemplate(std::string id) {
  // A sheet with no block or a single one is replaced without a question.
  if (sheet().blocks.size() >= 2) {
    const std::string title = QueltLoc::Get("docs.template.replace.title"),
                      body = QueltLoc::Get("docs.template.replace.body"),
                      yes = QueltLoc::Get("docs.template.replace.confirm"), no = QueltLoc::Get("common.cancel");
    const UI::Answer answer = co_await UI::QueltPopup::Ask(
        {.title = title, .message = body, .confirm = yes, .cancel = no, .destructive = true});
    // The studio may have been closed while the question was open, so Ended() is asked before a
    // member is touched.
    if (answer != UI::Answer::Yes || Ended()) co_return;
  }
  // Set before the edit, so that the new content is drawn from its first page.
  page_ = 1;
  draft_->Do([&](DocDef& open) {
    SheetTemplates::Apply(open, id, open.Name());
    draft_->selected.clear();
  });
}

// ---- the bar

// Finds texts that are missing in a language, and pictures that were never chosen.
void SheetStudio::Check() {
  std::vector<Studio::Language> languages;
  std::vector<Studio::ToDo> open;
  const auto add = [&](const SheetBlock& block, const std::string& key, const std::string& language, bool isOptional) {
    open.push_back({QueltLoc::Get("common.labelValue", {QueltLoc::Get("docs.block." + block.t), QueltLoc::Get(key)}),
                    {this,
                     [this, id = block.id.value_or(""), language] {
                       SetLanguage(language);
                       Select(id);
                       if (const int page = view_->PageOf(id)) Turn(page);
                     }},
                    isOptional});
  };
  for (const SheetBlock& block : sheet().blocks) {
    // A missing picture is no matter of translation, so it is listed once, under the current
    // language, and is not optional.
    if (block.t == SheetBlock::Picture && !block.picture) add(block, "docs.check.noPicture", language_, false);
  }
  for (const std::string code : {"en", "fr"}) {
    bool missing = false;
    for (const SheetBlock& block : sheet().blocks) {
      if (!SheetDetails::Misses(block, code)) continue;
      missing = true;
      // The language is marked as incomplete in either case, but the list names the blocks only if
      // the sheet is meant to have that language. A sheet in "en" alone without French words marks
      // "fr" and adds no entry.
      if (std::ranges::count(sheet().languages, code)) add(block, "docs.check.translation." + code, code, true);
    }
    languages.push_back({code, missing});
  }
  window_->SetToDo(std::move(open));
  window_->SetLanguages(languages, language_, {this, &SheetStudio::SetLanguage});
}

void SheetStudio::Preview() {
  draft_->Save().Forget();
  // Shows the layout that is already in memory and does not wait for the saving.
  DocReader::Preview(view_, page_);
}

Task<> SheetStudio::Duplicate() {
  // After this wait no member is used, so it does not matter whether the studio is still open.
  const auto made = co_await QueltDocs::Duplicate(sheet());
  QueltToasts::ShowKey(made.document ? "docs.duplicated" : "docs.createFailed",
                       made.document ? ToastKind::Success : ToastKind::Error);
}

Task<> SheetStudio::Delete() {
  // Copied, since the draft may be gone once the question is answered.
  const std::string id = sheet().id;
  // The order matters: a "no", or a studio that ended meanwhile, stops before the erasing.
  if (!co_await DocsSection::AskDelete(sheet().Name()) || Ended() || !co_await DocsSection::Erase(id)) co_return;
  QueltToasts::ShowKey("docs.gone");
  if (Ended()) co_return;
  // Comes before Close, which would save a dirty draft and so write the erased sheet again. Close
  // is last because it destroys this object.
  draft_->Drop();
  Close();
}

void SheetStudio::Close() {
  if (DocReader::IsOpen()) DocReader::Close();
  if (draft_->IsDirty()) draft_->Save().Forget();
  window_->Show(false);
  // A studio that is no longer the held one only hides its window. Otherwise `self` destroys it at
  // the end of this block, so nothing that uses a member may follow.
  if (open->Get() == this) {
    const Own<SheetStudio> self = std::move(*open);  // ends with this call
    *open = nullptr;
    // If the studio was left by the cross, the library closes as well; otherwise it stays and is
    // refreshed.
    if (QueltLibrary::IsOpen()) *Studio::ByCross ? QueltLibrary::Close() : QueltLibrary::Refresh();
  }
}

}  // namespace Quelt::Creator
