/*
 * Gives a host a window with the notebooks of people and teams, one shown at a time and ready to
 * export as a PDF. Network events only set look_; OnFrame then lets Look bring readers_ up to date
 * and redraws the list if the window is open. Choose clears the stage and starts Read, which waits
 * for the notebook and the clues and hands over to Draw. chosen_ says whose notebook is wanted,
 * and book_ is empty until it has loaded.
 */
#include "app/activity/kit/KitHost.h"

#include "app/activity/clues/QueltClues.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/kit/KitPhotos.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CardGround.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/players/PlayerFace.h"
#include "app/room/RoomTool.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

constexpr float PageWidth = 860;

// Notes that belong to no clue and have text; those on clues are shown with their clue. The
// pointers lead into the book, so they hold only while its notes are neither replaced nor changed.
std::vector<const NoteText*> FreeNotes(const Notebook& book) {
  std::vector<const NoteText*> notes;
  for (const NoteText& note : book.notes) {
    if (note.clue.empty() && !note.text.empty()) notes.push_back(&note);
  }
  return notes;
}

// Their name can hold any script; only what no file system takes goes.
std::string FileName(const std::string& whose) {
  std::string name;
  for (const char32_t letter : Text::Characters(whose)) {
    constexpr std::u32string_view Barred = U"/\\:*?\"<>|";
    // Barred and control characters become spaces, and the ends are trimmed later: "A/B?" turns
    // into "A B " and then "A B".
    Text::Add(name, letter < ' ' || Barred.find(letter) != std::u32string_view::npos ? U' ' : letter);
  }
  return "notebook " + Text::Trim(name) + " " + Dates::FormatLocal(Dates::Now(), "yyyy-MM-dd") + ".pdf";
}

}  // namespace

void KitHost::Register() {
  Scenes::Kept().Add("QueltKitHosting").Add<KitHost>();
  RoomTools::Add({.id = "notebooks",
                  .group = RoomTool::Group::Leading,
                  .order = 5,
                  .icon = "badge",
                  .label = "kit.host.button",
                  .tip = "kit.host.button.line",
                  .press = &KitHost::Open,
                  .shown =
                      [] {
                        const KitSettings* kit = KitSettings::Now();
                        return Net::Online() && QueltPlayers::HostsHere() && kit && kit->Has(KitSettings::Notebook);
                      },
                  .lit = &KitHost::IsOpen});
}

void KitHost::OnCreate() {
  instance_ = this;
  // Only sets a mark, so that several events between two frames cost one Look.
  const auto look = [this] { look_ = true; };
  Net::PlayerChanged->Listen(
      Action<RoomPlayer*, const RoomTable&>(this, [look](RoomPlayer*, const RoomTable&) { look(); }));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(this, [look](RoomPlayer&) { look(); }));
  Net::InRoomChanged->Listen(Action<bool>(this, [this, look](bool in) {
    if (!in && studio_) studio_->Show(false);
    look();
  }));
}

void KitHost::OnFrame() {
  if (!std::exchange(look_, false) || !Net::Online()) return;
  Look();
  if (!IsOpen()) return;
  // The chosen reader is still listed, or there is nobody: only the list is redrawn, and the open
  // notebook stays as it is. Otherwise the choice moves to the first reader.
  if (readers_.contains(chosen_) || (chosen_.empty() && readers_.empty())) return DrawList();
  Choose(readers_.empty() ? "" : readers_.begin()->first);
}

// People who have left stay in the list until the session ends.
void KitHost::Look() {
  const std::string session = QueltSessions::Current();
  // A new session starts with an empty list. Without a session the old id is kept, so coming back
  // to the same one keeps the people listed.
  if (!session.empty() && std::exchange(session_, session) != session) readers_.clear();
  // Those listed count as gone until the loop below writes their entry anew; entries it doesn't
  // touch are shown as having left.
  for (auto& [owner, reader] : readers_) reader.here = false;
  for (RoomPlayer* player : Net::EveryoneNow()) {
    const bool reads = player == Net::Me() || !QueltPlayers::IsHost(player);
    // The owner can be a team instead of the account. When the two differ, the entry under the
    // account is taken out, or someone who joined a team would also stay in the list as having
    // left.
    const std::string owner = reads ? QueltKit::Owner(player) : "";
    // Their role or team may have come after them: they haven't left.
    if (const std::string account = Net::AccountOf(player); account != owner) readers_.erase(account);
    if (owner.empty()) continue;
    // Team members share one owner, so they write the same entry and the list has one row for the
    // team.
    const TeamDef* team = owner.starts_with("team-") ? QueltPlayers::TeamDefOf(player) : nullptr;
    readers_[owner] = {.name = team ? team->Name() : Net::NameOf(player),
                       .colour = team ? team->Colour() : Color(),
                       .clues = QueltKit::Count({}, player),
                       .team = team != nullptr};
  }
}

// ---- the window

void KitHost::Open() {
  if (instance_) instance_->Show();
}

void KitHost::Show() {
  // Built at the first opening; closing only hides it, and the next opening uses it again.
  if (!studio_) {
    studio_ = Studio::Make("QueltKitHost", {.details = false});
    studio_->Closing.Listen(Action<>(this, [this] { studio_->Show(false); }));
    studio_->search().changed.Listen(Action<const std::string&>(this, [this](const std::string&) {
      said_.clear();
      DrawList();
    }));
  }
  studio_->SetName(QueltLoc::Get("kit.host.title"));
  Look();
  if (!readers_.contains(chosen_)) chosen_ = readers_.empty() ? "" : readers_.begin()->first;
  said_.clear();
  DrawList();
  Choose(chosen_);
  studio_->Show(true);
}

void KitHost::DrawList() {
  const std::string typed = studio_->search().text();
  const size_t total = QueltClues::All().size();
  // The choice, the total, the search and the readers make up this text. While it stays the same
  // the rows aren't touched, so DrawList may be called freely; clearing said_ forces a redraw.
  std::string said = chosen_ + "|" + std::to_string(total) + "|" + typed;
  for (const auto& [owner, reader] : readers_)
    said += "|" + owner + reader.name + std::to_string(reader.clues) + (reader.here ? "" : "-");
  if (std::exchange(said_, said) == said) return;
  Box& list = studio_->list();
  CreatorUI::Clear(list);
  CreatorUI::OfferSearch(studio_->search(), readers_.size());
  if (readers_.empty()) CreatorUI::Hint(list, "kit.host.nobody");
  for (const auto& [owner, reader] : readers_) {
    if (!CreatorUI::Finds(reader.name, typed)) continue;
    Box& row = CreatorUI::Card(list, "Person_" + owner, ColorRole::Transparent, 10, 0, 0);
    ShowChosen(row, owner == chosen_);
    Factory::Size(row, -1, 62, 1);
    // owner is copied: the loop variable refers to a key in readers_, which Look may erase while
    // the row is still there.
    row.node()
        .Add<::Button>([](::Button& button) { button.tinted = false; })
        .clicked.Listen(Action<>(this, [this, owner = owner] { Choose(owner); }));
    Box& inside = CreatorUI::Row(row, "Row", 10, 62);
    inside.node().Get<RowLayout>()->SetPadding({10, 12, 6, 6});
    constexpr float Face = 38;
    if (reader.team)
      CreatorUI::Dot(inside, reader.colour.WithAlpha(reader.here ? 1 : 0.4f), Face);
    else
      PlayerFace::AddFor(inside, owner, reader.name, Face);
    Box& words = CreatorUI::Column(inside, "Words", 2);
    KitParts::OneLine(CreatorUI::Words(words, reader.name, TextRole::Body));
    // When the scene has no clues there is no total to compare with, and the bare number is shown:
    // "3" rather than 3 of 0.
    const std::string count =
        total ? QueltLoc::Get("kit.host.count", {reader.clues, total}) : std::to_string(reader.clues);
    KitParts::OneLine(CreatorUI::Words(words, reader.here ? count : count + "  ·  " + QueltLoc::Get("kit.host.left"),
                                       TextRole::Caption, ColorRole::TextSecondary));
  }
}

void KitHost::Choose(const std::string& owner) {
  chosen_ = owner;
  // Nothing of the former notebook may remain while the next one loads; without a book Export does
  // nothing.
  book_.reset();
  DrawList();
  CreatorUI::Clear(studio_->stage());
  if (owner.empty()) return;
  CreatorUI::EmptyState(studio_->stage(), "refresh", "kit.host.loading", "kit.host.loading.line", 300);
  Read(owner).Forget();
}

Task<> KitHost::Read(std::string owner) {
  std::optional<Notebook> book = co_await KitNotebook::Read(owner);
  co_await QueltClues::Load();  // those that aren't found yet are counted and named too
  // The waits can outlast the choice. A notebook that arrives after the window was closed or
  // another row was clicked is dropped, or it would appear under the wrong name.
  if (!IsOpen() || owner != chosen_) co_return;
  book_ = std::move(book);
  // Load may have changed the total, which the rows show.
  DrawList();
  if (book_) {
    Draw();
    co_return;
  }
  CreatorUI::Clear(studio_->stage());
  CreatorUI::EmptyState(studio_->stage(), "error", "kit.host.failed", "kit.host.failed.line", 300);
}

// ---- a notebook

void KitHost::Draw() {
  const auto total = QueltClues::All().size();
  // Counts notes on clues as well, so the number can be higher than that of the notes in the
  // "More" card: two on clues and one free make 3 here and 1 there.
  const auto notes = std::ranges::count_if(book_->notes, [](const NoteText& note) { return !note.text.empty(); });
  CreatorUI::Clear(studio_->stage());
  Box& page = studio_->Page(PageWidth);
  Box& head = CreatorUI::Row(page, "Head", 12, 44);
  Label& whose =
      CreatorUI::Words(head, QueltLoc::Get("kit.host.whose", {readers_[chosen_].name}), TextRole::Title).SetWrap(true);
  Factory::Size(whose, 10, -1, 1);
  CreatorUI::Button(head, "common.reload", ButtonVariant::Ghost, "refresh", {this, [this] { Choose(chosen_); }});
  CreatorUI::Button(head, "kit.host.export", ButtonVariant::Secondary, "download",
                    {this, [this] { Export().Forget(); }}, ControlSize::Medium, "kit.host.export.tip")
      .node()
      .name = "Export";
  CreatorUI::Words(page, QueltLoc::Get("kit.host.summary", {book_->clues.size(), total, notes, book_->photos.size()}),
                   TextRole::Body, ColorRole::TextSecondary);
  Box& cards = CreatorUI::Row(page, "Cards", 16, -1, Align::UpperLeft);
  cards.node().Get<RowLayout>()->SetExpand(true, true);  // equally high
  // Halves: photos fill their card, and would push its edge on with every frame.
  const auto half = [&](const char* name, float spacing) -> Node& {
    Box& card = CreatorUI::Card(cards, name, ColorRole::SurfaceSunken, 14, 16, spacing);
    Factory::Size(card, 0, -1, 1);
    return card.node();
  };
  DrawClues(half("Clues", 6));
  DrawPhotos(half("Photos", 8));
  DrawMore(page);
}

void KitHost::DrawClues(Node& card) {
  const KitSettings* kit = KitSettings::Now();
  CreatorUI::Overline(card, "kit.host.clues");
  for (const NoteClue& clue : book_->clues) {
    Box& row = CreatorUI::Row(card, "Clue", 8, 26);
    if (const ClueCategory* category = kit ? kit->Category(clue.category) : nullptr)
      CreatorUI::Dot(row, KitParts::ColourOf(category->color), 8);
    if (clue.important) {
      const Color amber = CreatorUI::C(ColorRole::Warning);
      CreatorUI::Pill(row, "!", amber.WithAlpha(0.2f), amber);
    }
    Factory::Size(KitParts::OneLine(CreatorUI::Words(row, clue.title, TextRole::BodySmall)), 10, -1, 1);
    CreatorUI::Words(row, QueltKit::Clock(clue.at), TextRole::Caption, ColorRole::TextMuted);
    if (const std::string note = book_->NoteOn(clue.id); !note.empty())
      CreatorUI::Words(card, QueltLoc::Get("kit.host.noteOn", {note}), TextRole::Caption, ColorRole::TextSecondary)
          .SetTags(false)
          .SetWrap(true);
  }
  const std::vector<SceneClue> all = QueltClues::All();
  bool named = false;
  for (const SceneClue& clue : all) {
    if (book_->Clue(clue.def.id)) continue;
    // exchange returns the old value, so the heading is written once, before the first clue that
    // the notebook lacks.
    if (!std::exchange(named, true)) CreatorUI::Overline(card, "kit.host.notFoundTitle");
    KitParts::OneLine(CreatorUI::Words(card, clue.def.Title(), TextRole::BodySmall, ColorRole::TextMuted));
  }
  // If the scene has clues and none is in the notebook, the titles above already say so.
  if (all.empty() && book_->clues.empty()) CreatorUI::Hint(card, "kit.host.noClues");
}

void KitHost::DrawPhotos(Node& card) {
  CreatorUI::Overline(card, "kit.host.photos");
  if (book_->photos.empty()) {
    CreatorUI::Hint(card, "kit.host.noPhotos");
    return;
  }
  Box& tiles = CreatorUI::Grid(card, "Tiles", {190, 150}, 10);
  for (const NotePhoto& photo : book_->photos) {
    Box& tile = CreatorUI::Column(tiles, "Photo", 4);
    Image& frame = Factory::Panel(tile, "Picture", ColorRole::Surface, 8);
    Factory::Size(frame, -1, 110, 1, 0);
    // Without a picture to show, the frame stays empty and the caption below still follows.
    if (KitPhotos::Has(photo)) CreatorPicture::Show(frame, KitPhotos::Link(photo), {.longest = 480, .covers = true});
    KitParts::OneLine(CreatorUI::Words(
        tile, photo.names.empty() ? QueltLoc::Get("kit.photo.nothing") : Text::Join(KitPhotos::Names(photo), ", "),
        TextRole::Caption, ColorRole::TextSecondary));
  }
}

void KitHost::DrawMore(Node& page) {
  const std::vector<const NoteText*> notes = FreeNotes(*book_);
  if (notes.empty() && book_->pinned.empty()) return;
  Box& card = CreatorUI::Card(page, "More", ColorRole::SurfaceSunken, 14, 16, 18);
  // Draws both kinds of entries: they are note pointers or pins, and words turns one into its
  // text. A kind without entries leaves no heading behind.
  const auto list = [&](const char* name, std::string_view title, const auto& entries, const auto& words) {
    if (entries.empty()) return;
    Box& part = CreatorUI::Column(card, name, 6);
    CreatorUI::Overline(part, title);
    for (const auto& entry : entries)
      CreatorUI::Words(part, words(entry), TextRole::BodySmall).SetTags(false).SetWrap(true);
  };
  list("Notes", "kit.host.notes", notes, [](const NoteText* note) { return note->text; });
  list("Kept", "kit.host.pinned", book_->pinned,
       [](const NotePin& pin) { return KitParts::Joined({pin.title, QueltLoc::Get("kit.pin.kind." + pin.kind)}); });
}

Task<> KitHost::Export() {
  // The order matters: without a book the flag isn't touched. With one, exporting_ turns true, and
  // a second press during the wait returns here.
  if (!book_ || std::exchange(exporting_, true)) co_return;
  // Taken before the wait, since chosen_ may be another by then.
  const std::string whose = readers_[chosen_].name;
  if (!book_->photos.empty()) UI::QueltToasts::ShowKey("kit.host.exporting");
  std::string pdf = co_await Pdf(*book_, whose);
  exporting_ = false;
  UI::QueltFilePicker::SaveBytes(
      FileName(whose), std::move(pdf), "application/pdf", Action<const std::string&>([](const std::string& path) {
        // An empty path brings no message. Otherwise the part after the last slash is named;
        // without a slash rfind gives npos, and npos + 1 is 0, so the whole path is.
        if (!path.empty())
          UI::QueltToasts::ShowKeyWith("kit.host.exported", UI::ToastKind::Success, {path.substr(path.rfind('/') + 1)});
      }));
}

}  // namespace Quelt::Creator
