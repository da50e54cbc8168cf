/*
 * Lists a folder and lets its entries be marked or opened by pointer, touch or keys. Show reads
 * the entries and resets marks and scrolling; Click, MarkTo and MoveTo then change the marks and
 * the current entry, which are positions in that list, and signal marked or opened. They also set
 * stale_, and OnLateFrame redraws from it. Just enough rows for the visible part exist, and they
 * are given other entries as the list scrolls.
 */
#include "app/interface/files/FolderView.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"

namespace fs = std::filesystem;

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

std::string_view IconOf(const FolderView::Entry& entry) {
  if (entry.folder) return "folder_fill";
  static constexpr std::pair<std::string_view, std::string_view> Kinds[] = {
      {".png.jpg.jpeg.webp.gif.bmp.svg", "image"},
      {".mp4.webm.mov.mkv.avi", "movie"},
      {".mp3.wav.ogg.m4a.flac.opus", "music_note"},
      {".glb.gltf.fbx.obj", "view_in_ar"},
      {".pdf", "picture_as_pdf"}};
  std::string kind = Text::Lower(fs::path(entry.name).extension().string());
  for (const auto& [endings, icon] : Kinds) {
    // A name without an ending must not be searched for: an empty text is found at 0, before a
    // dot, and would get the picture icon.
    size_t at = kind.empty() ? std::string::npos : endings.find(kind);
    // The match has to reach the next dot or the end. ".jpg" is found at 4 and followed by a dot,
    // while ".jp" is followed by "g" and does not count.
    if (at != std::string::npos && (at + kind.size() == endings.size() || endings[at + kind.size()] == '.'))
      return icon;
  }
  return "description";
}

}  // namespace

// A row that shows one entry after another.
class FolderRow final : public Component, public ClickHandler {
 public:
  Ref<FolderView> view;
  Ref<QueltButton> button;
  Ref<Image> icon;
  Ref<Label> size;
  // Which entry the row shows at present; a click passes it on.
  size_t index = 0;

  static FolderRow& Make(FolderView& view, Node& content) {
    QueltButton& button = Factory::Button(content, "Entry", "", ButtonVariant::Ghost);
    Node& node = button.node();
    // Anchors and RowHeight give the row its size, so the fitter has to go.
    DestroyNow(*node.Get<ContentFitter>());
    button.hoverScale = 0;
    // The keys belong to the list as a whole, which moves a current entry instead of the focus.
    button.forKeys = false;
    QueltButtonGround::Set(button, QueltButtonGround::Kind::Row);
    node.Get<RowLayout>()->SetPadding({12, 12, 0, 0}).SetAlign(Align::MiddleLeft);
    Box& box = node.Need<Box>();
    // 14 narrower than the content; together with the -7 in Show, the left edges meet and the 14
    // stay free on the right. The 4 are the gap between rows.
    box.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({-14, FolderView::RowHeight - 4});
    Image& icon = QueltIconSprites::Make(node, "Icon", "folder", 22, QueltThemes::Current()->palette.textSecondary);
    icon.node().SetIndex(0);
    button.label->SetTags(false)
        .SetOverflow(Overflow::Ellipsis)
        .SetAlign(AlignX::Left, AlignY::Middle)
        .SetFont(*QueltThemes::Current()->typography.regular);
    button.label->node().Get<QueltThemedText>()->role = TextRole::Body;
    button.label->node().Get<QueltThemedText>()->Apply();
    Factory::Size(*button.label, 0, -1, 1);
    Label& size = Factory::Text(node, "Size", TextRole::BodySmall, "", "", Align::MiddleRight);
    size.SetWrap(false).SetEvenDigits(true);
    return node.Add<FolderRow>([&](FolderRow& row) {
      row.view = view;
      row.button = button;
      row.icon = icon;
      row.size = size;
    });
  }

  void Show(const FolderView::Entry& entry, size_t at, bool marked) {
    index = at;
    node().Get<Box>()->SetAnchoredPosition({-7, -FolderView::RowHeight * static_cast<float>(at)});
    QueltIconSprites::Set(icon.Get(), IconOf(entry));
    QueltChatWords::Typed(button->label.Get(), entry.name);
    size->SetText(entry.folder ? "" : QueltNumbers::Bytes(static_cast<double>(entry.size)));
    button->SetSelected(marked);
  }

  void OnPointerClick(PointerEvent& event) override {
    if (event.button != PointerEvent::Left) return;
    // Set before Click, so that a file unmarked by this click is not drawn as marked for being
    // current.
    view->byKeys_ = false;
    view->Click(index, event.clicks > 1, Keyboard::Control(), Keyboard::Shift());
  }
};

FolderView& FolderView::Make(Node& parent) {
  Node& frame = Factory::Rect(parent, "Files");
  ScrollView& list = Factory::ScrollView(frame, "List");
  Factory::Stretch(*list.node().Get<Box>());
  // Show sets the height of the content from the number of entries, as most of them have no row.
  DestroyNow(*list.content()->node().Get<ContentFitter>());
  Label& empty = Factory::Text(frame, "Empty", TextRole::Body, "", "", Align::MiddleCenter);
  Factory::Stretch(empty.box());
  return frame.Add<FolderView>([&](FolderView& view) {
    view.list_ = list;
    view.empty_ = empty;
  });
}

std::vector<FolderView::Entry> FolderView::Read(const std::string& path, const std::vector<std::string>& extensions,
                                                std::error_code& error) {
  std::vector<Entry> entries;
  // An error ends the reading, and what was read until then is returned with it.
  for (fs::directory_iterator at(path, error), end; !error && at != end; at.increment(error)) {
    // Trouble with a single entry is kept apart from the error of the folder, so the others are
    // still listed.
    std::error_code gone;
    Entry entry{at->path().filename().string(), at->is_directory(gone)};
    if (entry.name.starts_with('.')) continue;
    // Folders stay whatever their name, so that one can go on into them. Endings are compared
    // without regard to case.
    bool wanted = entry.folder || extensions.empty();
    for (const std::string& extension : extensions) wanted |= Text::Lower(entry.name).ends_with(Text::Lower(extension));
    if (!wanted) continue;
    if (!entry.folder) entry.size = at->file_size(gone);
    // file_size gives the largest number when it fails, which would be shown as a size.
    if (gone) entry.size = 0;
    entries.push_back(std::move(entry));
  }
  std::sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
    return a.folder != b.folder ? a.folder : Text::Order(a.name, b.name) < 0;
  });
  return entries;
}

void FolderView::Show(const std::string& path, const std::vector<std::string>& extensions) {
  path_ = path;
  std::error_code error;
  entries_ = Read(path, extensions, error);
  // Marks are positions in the old list and must go before anyone is told.
  marked_.clear();
  current_ = -1;
  list_->content()->SetSize(1, RowHeight * static_cast<float>(entries_.size()));
  list_->Stop();
  list_->content()->SetAnchoredPosition({0, 0});
  empty_->node().SetActive(entries_.empty());
  // The message is seen just when nothing is listed; it tells a folder that could not be read from
  // an empty one.
  LocalizedText::Say(empty_.Get(), error ? "picker.closed" : emptyKey);
  stale_ = true;
  marked();
  // While the list has the focus, the keys need a current entry again.
  if (EventSystem::Selected() == &node()) MoveTo(0);
}

void FolderView::Reveal(std::string_view name) {
  const auto found = std::ranges::find(entries_, name, &Entry::name);
  if (found != entries_.end()) MoveTo(static_cast<int>(found - entries_.begin()));
}

std::vector<std::string> FolderView::Marked() const {
  std::vector<std::string> paths;
  // In the order of marking for single clicks, in the order of the list for a range.
  for (size_t index : marked_) paths.push_back((fs::path(path_) / entries_[index].name).string());
  return paths;
}

void FolderView::Click(size_t index, bool twice, bool add, bool range) {
  const Entry& entry = entries_[index];
  if (range && multiple && current_ >= 0) return MarkTo(index);
  current_ = static_cast<int>(index);
  stale_ = true;
  const bool taps = !DeviceManager::IsDesktop();  // without a keyboard, and two quick presses are hard to do
  // A folder opens on a double click, or on one tap without a desktop. A file opens on a double
  // click where one is wanted; where several may be chosen, it is just marked.
  if (entry.folder ? twice || taps : twice && !multiple) {
    // Put together before the call, because a listener may show another folder and replace the
    // entries that entry refers to.
    std::string path = (fs::path(path_) / entry.name).string();
    return opened(path);
  }
  if (entry.folder) return;
  auto known = std::find(marked_.begin(), marked_.end(), index);
  bool was = known != marked_.end();
  // A plain click on a desktop leaves this file as the one marked. With Control, or by tapping, a
  // file is added, or taken out if it was marked.
  if (!multiple || !(add || taps))
    marked_ = {index};
  else if (was)
    marked_.erase(known);
  else
    marked_.push_back(index);
  marked();
}

// From the entry that was clicked last, which stays where the next range begins.
void FolderView::MarkTo(size_t index) {
  marked_.clear();
  const auto from = static_cast<size_t>(current_);
  for (size_t i = std::min(from, index); i <= std::max(from, index); ++i) {
    if (!entries_[i].folder) marked_.push_back(i);
  }
  stale_ = true;
  marked();
}

// ---- keys

void FolderView::MoveTo(int index) {
  if (entries_.empty()) return;
  byKeys_ = true;
  current_ = std::clamp(index, 0, static_cast<int>(entries_.size()) - 1);
  stale_ = true;
  float top = RowHeight * static_cast<float>(current_), at = list_->content()->anchoredPosition().y,
        height = list_->viewport()->height();
  list_->Stop();
  // Scrolls no further than needed. With rows of 40 in a view of 200, entry 7 begins at 280, so a
  // list at 0 moves to 280 + 40 - 200 = 120. One already in full view stays where it is.
  list_->content()->SetAnchoredPosition({0, std::min(std::max(at, top + RowHeight - height), top)});
  // Where one file is wanted, the mark follows the keys. With several, moving leaves the marks
  // alone until Space is pressed.
  if (!multiple) {
    marked_.clear();
    if (!entries_[static_cast<size_t>(current_)].folder) marked_.push_back(static_cast<size_t>(current_));
    marked();
  }
}

void FolderView::OnSelect() {
  Control::OnSelect();
  if (current_ < 0) MoveTo(0);
}

void FolderView::OnKeys(bool& taken) {
  int page = static_cast<int>(list_->viewport()->height() / RowHeight), all = static_cast<int>(entries_.size());
  // MoveTo limits the result, so Home and End can step by the whole length, and with nothing
  // current the first Down reaches entry 0.
  for (auto [key, by] : {std::pair{Key::Up, -1},
                         {Key::Down, 1},
                         {Key::PageUp, -page},
                         {Key::PageDown, page},
                         {Key::Home, -all},
                         {Key::End, all}}) {
    if (!Keyboard::Struck(key)) continue;
    Keyboard::Take(key);
    taken = true;
    return MoveTo(current_ + by);
  }
  if (multiple && Keyboard::Control() && Keyboard::WentDown(Keyboard::Printing("a")) && !entries_.empty()) {
    Keyboard::Take(Key::A);
    taken = true;
    // The range starts at the top, so MarkTo takes in all files.
    current_ = 0;
    return MarkTo(entries_.size() - 1);
  }
  // This also covers an empty list, in which no entry becomes current.
  if (current_ < 0) return;
  auto index = static_cast<size_t>(current_);
  bool opens = Keyboard::WentDown(Key::Enter) && (entries_[index].folder || !multiple);
  if (!opens && !Keyboard::WentDown(Key::Space)) return;
  Keyboard::Take(opens ? Key::Enter : Key::Space);
  taken = true;
  // Enter counts as a double click. Space counts as a click with Control, which marks or unmarks
  // where several files are allowed.
  Click(index, opens, true);
}

void FolderView::OnLateFrame() {
  // Pulled beyond its top, the list has a negative position, which could not become an index.
  float at = std::max(list_->content()->anchoredPosition().y, 0.0f), height = list_->viewport()->height();
  if (shownAt_ == Vector2{at, height} && !stale_) return;
  shownAt_ = {at, height};
  stale_ = false;
  auto first = static_cast<size_t>(at / RowHeight);
  // The 2 are for rows cut off above and below: with rows of 40, a height of 230 and a position of
  // 70, first is 1 and end is 8, and entries 1 to 7 are in sight.
  size_t end = std::min(entries_.size(), first + static_cast<size_t>(height / RowHeight) + 2);
  while (rows_.size() < end - std::min(first, end)) rows_.push_back(FolderRow::Make(*this, *list_->content()));
  // An entry keeps its row while it is seen, so that a press is not lost to scrolling.
  for (size_t i = 0; i < rows_.size(); ++i) {
    // Gives each row the entry whose remainder by the number of rows is its own index. With 7 rows
    // and first at 9, row 2 shows 9 and row 0 shows 14; scrolling on to 10 changes row 2 alone, to
    // 16.
    size_t entry = first + (i + rows_.size() - first % rows_.size()) % rows_.size();
    rows_[i]->node().SetActive(entry < end);
    if (entry >= end) continue;
    // A current file is highlighted after moves by key, a current folder after clicks too, since
    // folders cannot be marked.
    const bool current = static_cast<int>(entry) == current_ && (byKeys_ || entries_[entry].folder);
    rows_[i]->Show(entries_[entry], entry, current || std::ranges::count(marked_, entry) > 0);
  }
}

}  // namespace Quelt::UI
