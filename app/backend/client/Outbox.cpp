/*
 * Keeps letters to the backend in files until they are answered, so that they outlast the program.
 * Post and Add queue them in memory, in one line for each route; OnFrame writes them down and
 * sends the front letter of the lines that are due. An answer removes the letter, even a refusal,
 * while a lost one stays in front and is tried again after a growing pause. The lines belong to
 * one person: when the visit changes, Mine has Open load the folder of the next.
 */
#include "app/backend/client/Outbox.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/PersonMemory.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Random.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

void Outbox::Boot() { Scenes::Kept().Add("Outbox").Add<Outbox>(); }

void Outbox::OnCreate() {
  Instance = this;
  Application::Now().mayClose.push_back(&Outbox::SendNews);
}

Outbox* Outbox::Mine() {
  Outbox* box = Instance.Get();
  if (!box) return nullptr;
  if (box->visit_ != PersonMemory::Visit()) box->Open();
  return box->folder_.empty() ? nullptr : box;
}

// ---- kept on this device: a file for each letter, its first line says where it goes

void Outbox::Open() {
  // Must come before the clearing: lines_ still holds the former person's letters, and their
  // unwritten text would be lost.
  WriteFiles();
  visit_ = PersonMemory::Visit();
  lines_.clear();
  folder_.clear();
  const std::string who = PersonMemory::Who();
  // Without a number for a name the folder stays empty, and Mine then gives no box.
  if (!Numbers::ParseLong(who)) return;
  folder_ = Files::Data() + "/outbox/" + who;
  if (!Files::Exists(folder_)) return;
  for (const std::string& name : Files::List(folder_)) Read(name);
}

void Outbox::Read(const std::string& file) {
  std::vector<std::string> lines = Text::Split(Files::Read(folder_ + "/" + file).value_or(""), "\n");
  const Json head = ReadJson(lines[0]).OrDefault();
  // Closed from the start, so that Add begins a new letter instead of appending behind a last line
  // that may be cut short.
  auto letter = std::make_shared<Letter>(Letter{.file = folder_ + "/" + file,
                                                .route = TextOf(head, "route"),
                                                .list = TextOf(head, "list"),
                                                .key = TextOf(head, "key"),
                                                .body = PartOf(head, "body"),
                                                .closed = true});
  // Counts unreadable files too, so that a new letter gets a higher number than those read: after
  // 000000000007.jsonl comes 000000000008.jsonl.
  last_ = std::max(last_, Numbers::ParseLong(file.substr(0, file.find('.'))).value_or(0));
  if (letter->route.empty()) {
    Log::Warning("[Outbox] Unreadable: " + letter->file);
    Files::Remove(letter->file);
    return;
  }
  for (size_t at = 1; at < lines.size(); ++at) {
    // The program may have ended in the middle of the last one.
    if (Reading<Json> item = ReadJson(lines[at]); item && !lines[at].empty()) letter->body.push_back(*std::move(item));
  }
  SharedLine& line = lines_[letter->route];
  if (!line) line = std::make_shared<Line>();
  line->letters.push_back(std::move(letter));
}

Outbox::Letter& Outbox::Begin(const std::string& route, const std::string& list, Json body) {
  SharedLine& line = lines_[route];
  if (!line) line = std::make_shared<Line>();
  const std::string file = folder_ + "/" + Numbers::Format(++last_, "000000000000") + ".jsonl";
  line->letters.push_back(std::make_shared<Letter>(
      Letter{.file = file, .route = route, .list = list, .key = Secure::HexId(), .body = std::move(body)}));
  Letter& letter = *line->letters.back();
  // The first line holds the body as it is now. For a list that is an empty array, and its items
  // follow on lines of their own.
  letter.unwritten = WriteJson({{"route", route}, {"list", list}, {"key", letter.key}, {"body", letter.body}}) + "\n";
  toWrite_ = true;
  return letter;
}

void Outbox::WriteFiles() {
  if (!std::exchange(toWrite_, false)) return;
  for (const auto& [route, line] : lines_) {
    for (const auto& letter : line->letters) {
      // The exchange empties the text as it is written, so a letter that grows later appends just
      // its new items.
      if (!letter->unwritten.empty()) Files::Append(letter->file, std::exchange(letter->unwritten, {}));
    }
  }
}

void Outbox::Post(const std::string& route, Json body) {
  if (Outbox* box = Mine()) box->Begin(route, "", std::move(body));
}

void Outbox::Add(const std::string& route, const std::string& list, Json item) {
  Outbox* box = Mine();
  if (!box) return;
  const auto line = box->lines_.find(route);
  Letter* letter =
      line == box->lines_.end() || line->second->letters.empty() ? nullptr : line->second->letters.back().get();
  // An item joins only the last letter of its route, which keeps the order. One that is closed,
  // full or for another list makes a new letter begin.
  if (!letter || letter->closed || letter->list != list || letter->body.size() >= MostAtOnce) {
    letter = &box->Begin(route, list, Json::array());
  }
  letter->unwritten += WriteJson(item) + "\n";
  box->toWrite_ = true;
  letter->body.push_back(std::move(item));
}

// ---- the way to the backend

void Outbox::Find(const std::string& kind, Finder finder) {
  if (Instance) Instance->finders_[kind] = finder;
}

void Outbox::OnFrame() {
  WriteFiles();
  if (!Mine() || lines_.empty()) return;
  const double now = Clock::RealTime();
  // Gathered first, so that lines_ isn't being walked while Send runs.
  std::vector<SharedLine> due;
  std::erase_if(lines_, [](const auto& line) { return line.second->letters.empty() && !line.second->sending; });
  for (const auto& [route, line] : lines_) {
    // When closing, lines without failures needn't wait for their time; those that failed keep
    // their pause.
    const bool isDue = now >= line->dueAt || (closing_ && !line->failures);
    if (!line->letters.empty() && !line->sending && isDue) due.push_back(line);
  }
  for (const SharedLine& line : due) Send(line).Forget();
}

Task<Outbox::Outcome> Outbox::Send(SharedLine line) {
  WriteFiles();
  // Held by a pointer of its own because it is still read after pop_front.
  const std::shared_ptr<Letter> letter = line->letters.front();
  const int visit = visit_;
  // Closed before the first wait: an item added to it after the body was sent would vanish with
  // the file. The mark on the line keeps OnFrame from sending the same letter twice.
  letter->closed = line->sending = true;
  QueltCreatorApi::Reply reply;
  const std::optional<std::string> route = co_await Resolve(letter->route);
  // If somebody else came while the route was being resolved, nothing is sent.
  if (route && !route->empty() && visit == PersonMemory::Visit()) {
    const Json body = letter->list.empty() ? letter->body : Json{{letter->list, letter->body}};
    // The key stays the same in repeated attempts, so a letter whose answer got lost isn't carried
    // out twice.
    reply = co_await QueltCreatorApi::Send(*route, WriteJson(body), letter->key);
  }
  line->sending = false;
  // An empty route means that the place can't be found any more: the letter is removed without
  // being sent.
  const bool hopeless = route && route->empty();
  if (!hopeless && reply.Lost()) {
    // The pauses are 1, 2, 4, 8 and then 16 seconds, unless LongestPause is shorter.
    line->dueAt = Clock::RealTime() + std::min<double>(1 << std::min(line->failures++, 4), LongestPause);
    co_return Outcome::Later;
  }
  if (!reply.ok) {
    Log::Warning("[Outbox] " + letter->route + " was refused: " + std::to_string(reply.status) + " " + reply.reason +
                 " " + reply.error);
    (*Refused)(letter->route);
  }
  Files::Remove(letter->file);
  line->letters.pop_front();
  line->failures = 0;
  // After a list the line rests, so that new items gather in one letter; after a single letter the
  // next may go at once.
  line->dueAt = letter->list.empty() ? 0 : Clock::RealTime() + Every;
  co_return Outcome::Answered;
}

// With "/rooms/{room:17}/notes" the finder for "room" is given "17", and its answer "42" makes
// "/rooms/42/notes". Nothing means to try later, an empty text to give up. What stands in the
// braces must have a colon.
Task<std::optional<std::string>> Outbox::Resolve(std::string route) {
  const size_t begin = route.find('{'), end = route.rfind('}');
  if (begin == std::string::npos || end == std::string::npos) co_return route;
  const std::string place = route.substr(begin + 1, end - begin - 1), kind = place.substr(0, place.find(':'));
  const auto finder = finders_.find(kind);
  if (finder == finders_.end()) co_return std::nullopt;
  const std::optional<std::string> found = co_await finder->second(place.substr(kind.size() + 1));
  if (!found || found->empty()) co_return found;
  co_return route.replace(begin, end + 1 - begin, *found);
}

// Sends without regard to dueAt and stops at the first letter that is lost. True means that none
// is left, not that all were accepted. The box and line are looked up anew in each round because
// they may change during a wait.
Task<bool> Outbox::Flush(std::string route) {
  while (Outbox* box = Mine()) {
    const auto found = box->lines_.find(route);
    if (found == box->lines_.end() || found->second->letters.empty()) break;
    const SharedLine line = found->second;
    if (line->sending)
      co_await NextFrame();
    else if (co_await box->Send(line) == Outcome::Later)
      co_return false;
  }
  co_return true;
}

// ---- closing: what has just happened goes out at once, if that takes no longer than a moment

bool Outbox::HasNews() const {
  return std::ranges::any_of(
      lines_, [](const auto& line) { return !line.second->letters.empty() && line.second->failures == 0; });
}

Task<bool> Outbox::SendNews() {
  const Own<Outbox> box(Mine());
  if (!box || !box->HasNews()) co_return true;
  // OnFrame does the sending while this waits. A line that fails is no longer news, so an
  // unreachable backend ends the wait early; its letters stay in their files.
  box->closing_ = true;
  const double until = Clock::RealTime() + LastWord;
  while (box->HasNews() && Clock::RealTime() < until) co_await NextFrame();
  box->closing_ = false;
  co_return true;
}

}  // namespace Quelt::Creator
