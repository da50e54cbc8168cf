// The right side of the notebook: one clue, pin or photo.
#include "app/activity/documents/DocReader.h"
#include "app/activity/kit/KitNotebookPage.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/ToolButton.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/InLine.h"
#include "base/ById.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float PictureHigh = 160, PhotoHigh = 360;

// The beginning of the key says which list it belongs to, and the rest is the id: pin:42 is looked
// up as 42 among the pins and gives null for clues and photos. So at most one of the three calls
// in BuildDetail finds something.
template <class T>
const T* Find(const std::vector<T>& list, std::string_view key, std::string_view beginning) {
  return key.starts_with(beginning) ? ById(list, key.substr(beginning.size())) : nullptr;
}

// Whose clue it is says the account: the name is another's if two found it at about the same time.
std::string Finder(const NoteClue& clue) {
  using Net = QueltCreatorNet;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    const RoomPlayer* one = player == Net::Me() ? nullptr : player;
    // A clue without an account matches nobody. Then, or when its finder isn't among the present
    // players, the stored name is used.
    if (!clue.by.empty() && Net::AccountOf(one) == clue.by) return Net::NameOf(one);
  }
  return clue.byName;
}

void Picture(Node& page, const std::string& link, float height) {
  // Without a link there is no empty frame either.
  if (link.empty()) return;
  Image& frame = Factory::Panel(page, "Picture", ColorRole::SurfaceSunken, 12);
  Factory::Size(frame, -1, height, 1, 0);
  CreatorPicture::Show(frame, link, {.inset = 6, .icon = 40, .longest = 0});
}

void Words(Node& page, const std::string& words, TextRole role, ColorRole colour = ColorRole::TextPrimary) {
  // Titles and texts can hold anything, so tags are off and what looks like one is shown as
  // written. Empty words add no line to the page.
  if (!words.empty()) CreatorUI::Words(page, words, role, colour).SetTags(false).SetWrap(true);
}

}  // namespace

void KitNotebookPage::BuildDetail() {
  const Notebook& book = QueltKit::Book();
  const auto entry = std::ranges::find_if(entries_, [&](const Entry& one) { return one.key == Selected(); });
  const NoteClue* clue = Find(book.clues, Selected(), "clue:");
  const NotePin* pin = Find(book.pinned, Selected(), "pin:");
  const NotePhoto* photo = Find(book.photos, Selected(), "photo:");
  // Collects what the page depends on into one text. If it equals the last one, nothing is
  // rebuilt. The number of clues is part of it because the button for linking needs a second clue.
  std::string said = Selected();
  if (entry != entries_.end()) said += entry->title + entry->line + entry->picture + entry->icon;
  if (clue) said += Record::Write(*clue) + book.NoteOn(clue->id) + std::to_string(book.clues.size());
  // A text that is being written isn't disturbed.
  if (said == detailSaid_ || (detailKey_ == Selected() && Editing::EditTypingFocus::Active())) return;
  const bool same = std::exchange(detailKey_, Selected()) == Selected();
  // Read before the page is cleared. The same entry keeps its scroll position, another one starts
  // at the top.
  const Vector2 place = detailView_->position();
  detailSaid_ = said;
  CreatorUI::Clear(*detail_);
  if (clue) Clue(*detail_, *clue);
  if (pin) Pin(*detail_, *pin);
  if (photo) Photo(*detail_, *photo);
  detailView_->SetPosition(same ? place : Vector2{0, 1});
}

void KitNotebookPage::Clue(Node& page, const NoteClue& clue) {
  const KitSettings* kit = KitSettings::Now();
  const ClueCategory* category = kit ? kit->Category(clue.category) : nullptr;
  Box& meta = CreatorUI::Row(page, "Meta", 8, 22);
  std::string about;
  // Joins the parts that aren't empty, so a missing source leaves no separator behind.
  auto add = [&](const std::string& words) {
    if (!words.empty()) about += (about.empty() ? "" : KitParts::Between) + words;
  };
  if (category) add(category->name.Get());
  add(clue.source);
  add(QueltKit::Clock(clue.at));
  // In a book of one's own there is no need to say who found it.
  const std::string finder = QueltKit::TeamBook() ? Finder(clue) : "";
  if (!finder.empty()) add(QueltLoc::Get("kit.detail.foundBy", {finder}));
  if (category) CreatorUI::Dot(meta, KitParts::ColourOf(category->color), 10);
  Label& caption = CreatorUI::Words(meta, about, TextRole::Caption, ColorRole::TextSecondary);
  caption.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // The colour goes 35% of the way to white, so a channel of 0.2 becomes 0.2 + 0.35 * 0.8 = 0.48,
  // and is then fitted to the paper behind it. A clue whose category isn't in the kit keeps the
  // plain colour and has no dot.
  if (category)
    KitParts::Tint(caption, UI::QueltPaper::Legible(caption.node(),
                                                    Lerp(KitParts::ColourOf(category->color), {1, 1, 1, 1}, 0.35f)));
  Words(page, clue.title, TextRole::Title);
  Picture(page, clue.picture, PictureHigh);
  Words(page, clue.text, TextRole::Body, ColorRole::TextSecondary);

  if (!clue.links.empty()) {
    constexpr float Inset = 8;
    Box& links = CreatorUI::Column(page, "Links", 4);
    CreatorUI::Overline(links, "kit.detail.linked");
    for (const std::string& id : clue.links) {
      const NoteClue* linked = QueltKit::Book().Clue(id);
      // A link may point to a clue that the book doesn't have; it gets no row.
      if (!linked) continue;
      LeftAligned(CreatorUI::Button(links, "", ButtonVariant::Ghost, "link",
                                    {this, [this, id] { Select("clue:" + id); }}, ControlSize::Small),
                  linked->title);
    }
    if (!DeviceManager::IsMobile()) UI::RowsInLine(links.node(), Inset);  // there their grounds are seen
  }

  Factory::Divider(page);
  CreatorUI::Overline(page, "kit.detail.myNote");
  // The callback holds a copy of the id, not the clue, as the book can change while the field is
  // open.
  TextField& note = CreatorUI::Area(
      page, "kit.detail.note.placeholder", QueltKit::Book().NoteOn(clue.id),
      Action<const std::string&>([id = clue.id](const std::string& typed) { QueltKit::SetNote(id, typed); }), 120);
  note.node().name = "Note";
  note.limit = 2000;

  Box& actions = CreatorUI::Row(page, "Actions", 10, 40);
  QueltButton& link =
      CreatorUI::Button(actions, "kit.detail.link", ButtonVariant::Secondary, "link",
                        {this, [this, id = clue.id] { PickLink(id); }}, ControlSize::Medium, "kit.detail.link.tip");
  link.node().name = "Link";
  // With a single clue there is nothing to link it to.
  link.SetInteractable(QueltKit::Book().clues.size() > 1);
  QueltButton& important = CreatorUI::Button(
      actions, clue.important ? "kit.detail.important.on" : "kit.detail.important", ButtonVariant::Secondary, "flag",
      Action<>([id = clue.id, on = !clue.important] { QueltKit::MarkImportant(id, on); }), ControlSize::Medium,
      "kit.detail.important.tip");
  important.node().name = "Important";
  important.SetSelected(clue.important);
}

void KitNotebookPage::Pin(Node& page, const NotePin& pin) {
  Words(page, QueltLoc::Get("kit.pin.kind." + pin.kind) + KitParts::Between + QueltKit::Clock(pin.at),
        TextRole::Caption, ColorRole::TextSecondary);
  Words(page, pin.title, TextRole::Title);
  Picture(page, pin.picture, PictureHigh);
  Words(page, pin.text, TextRole::Body, ColorRole::TextSecondary);
  Box& actions = CreatorUI::Row(page, "Actions", 10, 40);
  if (pin.kind == NotePin::Doc) {
    CreatorUI::Button(actions, "kit.pin.open", ButtonVariant::Primary, "open_in_new",
                      Action<>([reference = pin.reference, at = std::max(pin.page, 1)] {
                        // The notebook goes first, so that the document doesn't open behind it.
                        KitWindow::Close();
                        DocReader::Open(reference, at);
                      }));
  }
  CreatorUI::Button(actions, "kit.pin.remove", ButtonVariant::Ghost, "delete",
                    Action<>([id = pin.id] { QueltKit::Unpin(id); }));
}

void KitNotebookPage::Photo(Node& page, const NotePhoto& photo) {
  Words(page, QueltLoc::Get("kit.photo.meta", {QueltKit::Clock(photo.at)}), TextRole::Caption,
        ColorRole::TextSecondary);
  // An entry can be in the book before its picture is here. Until then a hint stands in its place,
  // and the names below are shown all the same.
  if (KitPhotos::Has(photo))
    Picture(page, KitPhotos::Link(photo), PhotoHigh);
  else
    CreatorUI::Hint(page, "kit.photo.uploading");
  std::string names;
  for (const std::string& name : KitPhotos::Names(photo)) names += (names.empty() ? "" : KitParts::Between) + name;
  Words(page, names.empty() ? QueltLoc::Get("kit.photo.nothing") : QueltLoc::Get("kit.photo.shows", {names}),
        TextRole::Body);
}

// ---- connecting clues

void KitNotebookPage::PickLink(const std::string& clue) {
  constexpr int Order = CreatorUI::ModalOrder + 7;
  const Notebook& book = QueltKit::Book();
  links_ = CreatorUI::MakeModal("QueltKitLink", "kit.detail.link", 520, 600, true, Order);
  // links_ must not go on pointing to a dialog that was closed by other means than choosing a row.
  links_->Closing.Listen(Action<>(this, [this] { links_ = nullptr; }));
  const NoteClue* from = book.Clue(clue);
  for (const NoteClue& other : book.clues) {
    // A clue can't be linked to itself. If it has left the book, from is null and the list stays
    // empty.
    if (other.id == clue || !from) continue;
    const bool linked = std::ranges::count(from->links, other.id) > 0;
    // Both ids are copied, because the dialog may stay open while the book changes. Rows with a
    // check call the same Link as the others.
    const auto link = [this, clue, id = other.id] {
      QueltKit::Link(clue, id);
      links_ = nullptr;
    };
    QueltButton& row =
        CreatorUI::Button(*links_->body, "", ButtonVariant::Secondary, linked ? "check" : "link", {this, link});
    row.SetSelected(linked);
    LeftAligned(row, other.title);
  }
  // Shown once its rows are in place.
  links_->Show(true);
}

}  // namespace Quelt::Creator
