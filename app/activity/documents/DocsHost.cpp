/*
 * Gathers what the people in a running session have read and lays it out as a table, people down
 * and documents across, which can also be saved as CSV. Boot offers the button and Open makes the
 * window once, then loads afresh at each opening. Load fills readers_, Draw derives documents_
 * from them, and DrawTable and Save walk both lists, so the table and the file have the same
 * order. Since Load waits for answers, loading_ tells it whether a later one has taken its place.
 */
#include "app/activity/documents/DocsHost.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/files/CsvWriter.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/room/RoomTool.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/words/Dates.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

constexpr float NameWidth = 190, ColumnWidth = 170, HeadHeight = 34, RowHeight = 44;
constexpr size_t MostMissed = 20;
constexpr int Order = CreatorUI::ModalOrder + 1;
PerRun<Own<DocsHost>> host;

::Label& Cell(Node& row, std::string_view words, float width, TextRole role, ColorRole colour) {
  ::Label& cell = CreatorUI::Words(row, words, role, colour).SetTags(false).SetWrap(false);
  cell.SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle).SetEvenDigits(true);
  // The least width equals the wanted one, so cells can't be squeezed. Each row is laid out by
  // itself, and only fixed widths keep the columns in line.
  Factory::Size(cell, width, 26, 0).SetMinWidth(width);
  return cell;
}

// Null has two meanings here: the reader's data couldn't be had, or it doesn't contain the
// document. Callers tell them apart by looking at read itself.
const DocReading* Find(const std::optional<DocReadings>& read, const std::string& reference) {
  if (!read) return nullptr;
  const auto known = read->find(reference);
  return known == read->end() ? nullptr : &known->second;
}

// The words that people searched for and didn't find, each once.
std::vector<std::string> MissedIn(const Json& events) {
  std::vector<std::string> missed;
  for (const Json& event : events) {
    const Json& data = PartOf(event, "data");
    // An event without a number of hits says nothing about success and is passed over; only a
    // plain 0 counts as a search in vain.
    if (TextOf(event, "type") != "search" || !data.contains("hits") || IntOf(data, "hits", 1) != 0) continue;
    std::string text = TextOf(data, "text");
    // Keeps the order in which the words first appear. They are compared as typed, so "Gate" and
    // "gate" both stay.
    if (!text.empty() && std::ranges::find(missed, text) == missed.end()) missed.push_back(std::move(text));
  }
  return missed;
}

}  // namespace

void DocsHost::Boot() {
  RoomTools::Add({.id = "reading",
                  .group = RoomTool::Group::Leading,
                  .order = 6,
                  .icon = "description",
                  .label = "docs.host.button",
                  .tip = "docs.host.button.line",
                  .press = &DocsHost::Open,
                  .shown = [] { return Net::Online() && QueltPlayers::HostsHere(); },
                  .lit = &DocsHost::IsOpen});
  // What is shown belongs to the room's session, so leaving the room closes the window. IsOpen
  // also makes sure that there is a host to reach into.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in && IsOpen()) (*host)->modal_->Show(false);
  }));
}

bool DocsHost::IsOpen() { return *host && (*host)->modal_->IsShown(); }

void DocsHost::Open() {
  // Close only hides the window, so it is built and given its listener once. Load is what brings
  // it up to date.
  if (!*host) {
    host = Make<DocsHost>();
    (*host)->modal_ = CreatorUI::MakeModal("QueltDocsHost", "docs.host.title", 900, 760, true, Order);
    (*host)->modal_->Closing.Listen(Action<>(&DocsHost::Close));
  }
  (*host)->Load().Forget();
  (*host)->modal_->Show(true);
}

void DocsHost::Close() { (*host)->modal_->Show(false); }

std::string DocsHost::Duration(float seconds) { return ClockText::Hours(seconds); }

void DocsHost::Say(const char* icon, const char* titleKey, const char* lineKey) {
  CreatorUI::Clear(*modal_->body);
  CreatorUI::EmptyState(*modal_->body, icon, titleKey, lineKey, 240);
}

Task<> DocsHost::Load() {
  // Each call takes a number. If somebody presses refresh while call 1 waits, loading_ becomes 2,
  // and call 1 ends without drawing over the newer one.
  const int loading = ++loading_;
  readers_.clear();
  documents_.clear();
  // Drawn right after the lists are emptied, which turns off the button for the CSV until there is
  // something to save.
  DrawFooter();
  const std::string session = QueltSessions::Current();
  if (session.empty()) co_return Say("description", "docs.host.noSession", "docs.host.noSession.line");
  Say("refresh", "docs.host.loading", "docs.host.loading.line");
  QueltDocs::Flush();
  struct Asked {
    std::string name;
    bool isMe;
    Task<std::optional<DocReadings>> read;
  };
  std::vector<Asked> asked;  // all at once: a class is large
  for (RoomPlayer* player : Net::Everyone()) {
    const std::string user = Net::AccountOf(player == Net::Me() ? nullptr : player);
    // Whoever has no account can't be asked about and doesn't appear in the table at all, unlike
    // somebody whose data fails to come.
    if (!user.empty()) asked.push_back({Net::NameOf(player), player == Net::Me(), QueltDocs::ReadingOf(session, user)});
  }
  // Asked for before the first wait below, so the events travel alongside the readings and not
  // after them.
  const Task<std::optional<Json>> events = QueltSessions::Events(session, "sys=docs");
  std::vector<Reader> readers;
  for (Asked& one : asked) {
    std::optional<DocReadings> read = co_await one.read;
    if (one.isMe && read) read->Merge(QueltDocs::ReadHere());  // the last of it is on its way
    readers.push_back({one.name, std::move(read)});
  }
  const std::optional<Json> happened = co_await events;
  if (loading != loading_ || !IsOpen()) co_return;
  // An error only if there was somebody to ask and not one answer came. With a single answer the
  // table is drawn, and the others are marked as unknown in it.
  if (!readers.empty() && std::ranges::none_of(readers, [](const Reader& one) { return one.read.has_value(); }))
    co_return Say("error", "docs.host.failed", "docs.host.failed.line");
  readers_ = std::move(readers);
  Draw(happened ? MissedIn(*happened) : std::vector<std::string>());
}

void DocsHost::Draw(const std::vector<std::string>& missed) {
  std::map<std::string, std::string> names;  // as people saw them
  for (const Reader& reader : readers_) {
    for (const auto& [reference, reading] : reader.read.value_or(DocReadings())) {
      // The first reader who has the document settles its name: the one recorded with the reading,
      // or else what NameOf knows. A later reader matters only if both were empty.
      std::string& name = names[reference];
      if (name.empty()) name = reading.name.value_or("");
      if (name.empty()) name = QueltDocs::NameOf(reference);
    }
  }
  // Appends, and so relies on Load having emptied documents_. The map yields them by reference,
  // and the stable sort keeps that order among equal names.
  for (auto& [reference, name] : names) documents_.push_back({reference, std::move(name)});
  std::ranges::stable_sort(documents_, [](const auto& a, const auto& b) { return Text::Order(a.name, b.name) < 0; });
  DrawFooter();
  Node& page = *modal_->body;
  CreatorUI::Clear(page);
  if (documents_.empty())
    CreatorUI::EmptyState(page, "description", "docs.host.none", "docs.host.none.line", 240);
  else
    DrawTable(page);
  Factory::Divider(page);
  CreatorUI::Overline(page, "docs.host.nothingFound");
  if (missed.empty()) return CreatorUI::Hint(page, "docs.host.nothingFound.none"), void();
  std::vector<std::string> quoted;
  for (size_t i = 0; i < std::min(missed.size(), MostMissed); ++i) quoted.push_back("\"" + missed[i] + "\"");
  // These are other people's words, so tags are off and whatever they typed is shown literally.
  CreatorUI::Words(page, Text::Join(quoted, ", "), TextRole::BodySmall).SetTags(false).SetWrap(true);
}

void DocsHost::DrawTable(Node& page) {
  ScrollView& grid = Factory::ScrollView(page, "Grid", true);
  grid.vertical = false;
  // The grid scrolls sideways only, so its height has to hold every row: with three readers, 34 +
  // 3 × 44 + 14 = 180.
  Factory::Size(grid, -1, HeadHeight + RowHeight * static_cast<float>(readers_.size()) + 14, 1);
  Node& table = *grid.content();
  if (!table.Get<ColumnLayout>()) Factory::Column(table, 0);
  table.Get<ColumnLayout>()->SetSpacing(0);
  Box& head = CreatorUI::Row(table, "Head", 6, HeadHeight);
  Cell(head, QueltLoc::Get("docs.host.person"), NameWidth, TextRole::Caption, ColorRole::TextSecondary);
  for (const Document& document : documents_)
    Cell(head, document.name, ColumnWidth, TextRole::Caption, ColorRole::TextSecondary);
  for (const Reader& reader : readers_) {
    Box& row = CreatorUI::Row(table, "Person", 6, RowHeight);
    Cell(row, reader.name, NameWidth, TextRole::Body, ColorRole::TextPrimary);
    for (const Document& document : documents_) {
      const DocReading* read = Find(reader.read, document.reference);
      // A cell has three states: the data is unknown, the document wasn't opened, or it was and
      // shows percent and time. Only in the last may read be followed, which is why the cases
      // below ask for opened first.
      const bool opened = read && read->opened;
      Cell(row,
           opened ? QueltLoc::Get("docs.host.cell", {static_cast<int64_t>(read->percent), Duration(read->seconds)})
                  : QueltLoc::Get(reader.read ? "docs.host.notOpened" : "docs.host.unknown"),
           ColumnWidth, TextRole::BodySmall,
           !opened                ? ColorRole::TextMuted
           : read->percent >= 100 ? ColorRole::Success
                                  : ColorRole::TextPrimary);
    }
  }
}

void DocsHost::DrawFooter() {
  Node& footer = *modal_->footer;
  CreatorUI::Clear(footer);
  CreatorUI::Button(footer, "docs.host.csv", ButtonVariant::Secondary, "download", {this, &DocsHost::Save})
      .SetInteractable(!readers_.empty());
  CreatorUI::Button(footer, "docs.host.refresh", ButtonVariant::Ghost, "refresh", {this, [this] { Load().Forget(); }});
  CreatorUI::Spring(footer);
  CloseButton(footer, Action<>(&DocsHost::Close));
}

void DocsHost::Save() {
  UI::CsvWriter table;
  table.Row("person", "document", "opened", "read %", "seconds", "sections read", "version");
  for (const Reader& reader : readers_) {
    for (const Document& document : documents_) {
      if (!reader.read) {  // empty cells: a nought would say that they read nothing
        table.Row(reader.name, document.name, "", "", "", "", "");
        continue;
      }
      // Here the data came but lacks the document, so the row gets the values of a fresh
      // DocReading and not the empty cells from above.
      const DocReading* known = Find(reader.read, document.reference);
      const DocReading read = known ? *known : DocReading();
      table.Row(reader.name, document.name, read.opened.value_or(""), read.percent, Numbers::RoundToInt(read.seconds),
                Text::Join(read.read, " "), read.version);
    }
  }
  table.Save("reading_" + Dates::FormatLocal(Dates::Now(), "yyyy-MM-dd") + ".csv",
             Action<const std::string&>([](const std::string& path) {
               // An empty path means that no file came about, and nothing is announced. Otherwise
               // only the part after the last slash is named; without a slash, rfind gives npos,
               // and npos + 1 wraps to 0, which keeps the whole.
               if (!path.empty())
                 UI::QueltToasts::ShowKeyWith("docs.host.saved", UI::ToastKind::Success,
                                              {path.substr(path.rfind('/') + 1)});
             }));
}

}  // namespace Quelt::Creator
