/*
 * Keeps a group of headsets: finds them through the debugging bridge, holds a line to each that
 * answers, pairs them, gives them orders and samples them for a report. Update drives it and has
 * to be called regularly: it takes in the news from the lines, starts searches and probes when
 * they are due, and completes the waits that Until made. A headset begins as a serial, gets a
 * line, tells its id with Hello, and is open once its key is accepted. Bridge calls run on
 * Workers, so after a co_await the list may have changed and is looked up again.
 */
#include "headsets/trainer/HeadsetGroup.h"

#include <algorithm>
#include <sstream>

#include "base/Numbers.h"
#include "base/Workers.h"
#include "base/data/Files.h"
#include "headsets/HubNames.h"
#include "headsets/bridge/ShellCommand.h"

namespace Quelt::HeadsetHub {

namespace {

// PingEvery is well below LineEndsAfter, so about three pings go out before a silent line is given
// up.
constexpr double LookEvery = 2, TryEvery = 5, ProbeEvery = 10, PingEvery = 3, LineEndsAfter = 10;  // seconds
constexpr auto Asleep = std::chrono::seconds(15);  // a longer time without a sample, and this machine slept
constexpr double WriteEvery = 60;                  // seconds
constexpr const char* NotPaired = "It isn't paired";

// A serial with a port or an mDNS service name in it belongs to a device reached by network.
bool IsCable(const std::string& serial) {
  return serial.find(':') == std::string::npos && serial.find("._adb") == std::string::npos;
}

// Why nothing reaches a device in this state.
std::string WhyUnreached(AdbDeviceState state) {
  switch (state) {
    case AdbDeviceState::Unauthorized:
    case AdbDeviceState::Authorizing:
    case AdbDeviceState::NoPermissions: return "It has to allow this machine's debugging first";
    case AdbDeviceState::Connecting: return "It is still connecting";
    default: return "It is off or out of reach";
  }
}

}  // namespace

std::string GroupHeadset::Title() const {
  // The best name known so far: the headset's own, its model, its serial, and the id if it has no
  // way at present. Number 3 with nothing but the serial ABC is "3 ABC".
  const std::string known = !name.empty() ? name : !model.empty() ? model : ways.empty() ? id : ways[0];
  return std::to_string(number) + " " + known;
}

std::string GroupHeadset::NotSignedIn() const {
  if (FlagOf(status, "terms")) return "Its wearer has to accept the terms of use first";
  return FlagOf(status, "login") ? "Nobody is signed in" : "";
}

void GroupHeadset::Watch(TrainerLine::PictureTaker taker) {
  // Kept even while there is no open line, since Hear passes it on as soon as one opens. An empty
  // taker stops the pictures.
  pictures_ = std::move(taker);
  if (!open) return;
  if (!pictures_) line->Tell(R"({"t":"quelt.cast.stop"})");
  TellWhatIsWatched();
}

void GroupHeadset::SetMirrored(bool mirrored) {
  mirrored_ = mirrored;
  if (open) line->Tell(mirrored ? R"({"t":"watch","on":true})" : R"({"t":"watch","on":false})");
}

// A new line knows nothing of what was asked on the one before, so this is repeated whenever one
// opens.
void GroupHeadset::TellWhatIsWatched() {
  line->SetPictures(pictures_);
  if (pictures_) line->Tell(R"({"t":"quelt.cast.start","w":960,"h":592,"fps":24})");
  if (mirrored_) SetMirrored(true);
}

// The id, the ways and the last known `worn` stay. The status has to go, because Probe leaves
// `worn` alone as long as the status mentions it.
void GroupHeadset::LoseLine(const std::string& why) {
  line = nullptr;
  open = false;
  refused = why;
  status = {};  // the bridge may know better from now on
}

HeadsetGroup::HeadsetGroup(Setup setup)
    : setup_(std::move(setup)),
      keys_(setup_.keys),
      numbers_(setup_.numbers),
      written_(setup_.clock()),
      report_(setup_.date()) {
  report_.Trainer = setup_.name;
  report_.Language = setup_.language;
}

HeadsetGroup::~HeadsetGroup() {
  for (const auto& headset : headsets_) {
    if (headset->line) headset->line->End();
  }
  loop_.DoAndWait([] {});
  loop_.Stop();
}

void HeadsetGroup::Update() {
  const double now = Now();
  for (size_t i = 0; i < headsets_.size(); ++i) {
    // By index and with a reference of its own, because Hear may merge two entries and take one
    // off the list. The entry that moves up into the gap is then passed over until the next call.
    const Own<GroupHeadset> headset = headsets_[i];
    Hear(*headset);
    if (headset->line && now - headset->heard > LineEndsAfter) {
      headset->line->End();
      // A reason that the headset gave before it fell silent says more than the silence, so it is
      // kept.
      headset->LoseLine(headset->refused.empty() ? "It doesn't answer" : headset->refused);
    }
  }
  if (now - pinged_ > PingEvery) {
    pinged_ = now;
    for (const auto& headset : headsets_) {
      if (headset->open) headset->line->Tell(R"({"t":"ping"})");
    }
  }
  // A search can take longer than LookEvery; looking_ keeps a second one from starting beside it.
  if (!looking_ && now - looked_ > LookEvery) Look().Forget();
  if (now - probed_ > ProbeEvery) {
    probed_ = now;
    for (const auto& headset : headsets_) Probe(headset).Forget();
  }
  if (now - tracked_ > 1) {
    tracked_ = now;
    Track();
  }
  if (now - written_ > WriteEvery) WriteReport();
  for (size_t i = 0; i < waits_.size(); ++i) {
    // Asked before the time is looked at, so a condition that comes true at the last moment still
    // counts as met.
    const bool holds = waits_[i].holds();
    if (!holds && now < waits_[i].until) continue;
    TaskSource<bool> done = std::move(waits_[i].done);
    // Taken out before it is completed, since whoever waited may go on at once and add a wait to
    // the same list. The i-- makes up for the gap; at 0 it wraps around, and ++i brings it back to
    // 0.
    waits_.erase(waits_.begin() + static_cast<ptrdiff_t>(i--));
    done.Complete(holds);
  }
}

bool HeadsetGroup::Searched() const {
  // One search has to have ended, even if it failed, and no call may be under way. Headsets
  // without a line don't hold this back, but those with one have to be known first.
  return looked_ > 0 && approaching_ == 0 &&
         std::ranges::all_of(headsets_, [](const auto& one) { return one->Known() || !one->line; });
}

Task<bool> HeadsetGroup::Until(std::function<bool()> holds, double seconds) {
  // The condition runs in every Update until it holds or the time is up, so what it refers to has
  // to live that long. The task gives true if it held and false if time ran out.
  waits_.push_back({std::move(holds), Now() + seconds, {}});
  return waits_.back().done.task();
}

// ---- finding them

Task<> HeadsetGroup::Look() {
  looking_ = true;
  const auto devices = co_await Workers::Run([bridge = setup_.bridge] { return bridge.Devices(); });
  looking_ = false;
  looked_ = Now();
  problem_ = devices.why;
  if (!devices) co_return;
  SetWays(*devices);
  for (const AdbDeviceEntry& device : *devices) {
    const Own<GroupHeadset> headset = Find(device.Serial);
    if (!headset || headset->line || device.State != AdbDeviceState::Device) continue;
    // One without an id is approached all the same, since only its Hello tells who it is. With an
    // id but no key a line would be of no use.
    if (!headset->id.empty() && !keys_.contains(headset->id)) {
      headset->refused = NotPaired;  // it may have been out of reach before
      continue;
    }
    // Searches come more often than tries: a serial tried at 0 s is passed over at 2 and 4 s and
    // tried again at 6 s.
    if (const auto tried = tried_.find(device.Serial); tried != tried_.end() && Now() - tried->second < TryEvery) {
      continue;
    }
    Approach(device.Serial).Forget();
  }
}

Own<GroupHeadset> HeadsetGroup::Find(const std::string& serial) const {
  const auto found =
      std::ranges::find_if(headsets_, [&](const auto& one) { return std::ranges::count(one->ways, serial); });
  return found == headsets_.end() ? nullptr : *found;
}

// None that belongs to one that isn't here today.
int HeadsetGroup::FreeNumber() const {
  // With 1 and 3 in the list and 2 kept for a headset that is away, the next one gets 4.
  int number = 1;
  const auto taken = [&] {
    return std::ranges::count(headsets_, number, [](const auto& one) { return one->number; }) ||
           std::ranges::count(numbers_, number, &std::pair<const std::string, int>::second);
  };
  while (taken()) ++number;
  return number;
}

void HeadsetGroup::SetWays(const std::vector<AdbDeviceEntry>& devices) {
  // Serials that the bridge no longer lists are dropped first. A headset with an id stays without
  // any way, so that it keeps its place and its number; one that was just a serial is forgotten
  // with it.
  for (const auto& headset : headsets_) {
    std::erase_if(headset->ways,
                  [&](const std::string& way) { return !std::ranges::count(devices, way, &AdbDeviceEntry::Serial); });
  }
  std::erase_if(headsets_, [](const auto& one) { return one->id.empty() && one->ways.empty() && !one->line; });
  for (const AdbDeviceEntry& device : devices) {
    Own<GroupHeadset> headset = Find(device.Serial);
    if (!headset) {
      headset = Make<GroupHeadset>();
      headset->number = FreeNumber();
      headset->ways = {device.Serial};
      headsets_.push_back(headset);
    }
    if (device.Model) headset->model = *device.Model;
    // One that is open by another way is fine, whatever state this way is in.
    if (device.State != AdbDeviceState::Device && !headset->open) headset->refused = WhyUnreached(device.State);
  }
}

Task<std::shared_ptr<TrainerLine>> HeadsetGroup::Call(std::string serial) {
  // The serial comes by value, because the coroutine goes on after its caller has returned. Null
  // means that nothing took the connection.
  const auto socket =
      co_await Workers::Run([bridge = setup_.bridge, serial] { return bridge.Open(serial, std::string(HubSocket)); });
  if (!socket) co_return nullptr;
  co_return TrainerLine::To(*socket, loop_, setup_.id, setup_.name);
}

Task<> HeadsetGroup::Approach(std::string serial) {
  // Noted before the call, so that the next search doesn't try the same serial while this one
  // still waits.
  tried_[serial] = Now();
  ++approaching_;
  const std::shared_ptr<TrainerLine> line = co_await Call(serial);
  --approaching_;
  // Looked up again, as the entry may have been dropped or merged, or have got a line in the
  // meantime. A line that isn't needed any more has to be ended here.
  const Own<GroupHeadset> there = Find(serial);
  if (!line || !there || there->line) {
    if (there && !line) there->refused = "Quelt doesn't run there";
    if (line) line->End();
    co_return;
  }
  there->line = line;
  // The time to silence counts from here. What the headset says first is left to Hear.
  there->heard = Now();
}

// The same headset may be reached by cable and by network. Its hub's id tells.
Own<GroupHeadset> HeadsetGroup::Recognise(const std::string& serial, const TrainerLine::News& hello) {
  // Say one is known by network, and its cable shows up as a second entry without an id. When that
  // entry's Hello brings the known id, its ways move to the first one and it leaves the list. The
  // caller has to go on with the entry returned here, not with its own.
  Own<GroupHeadset> there = Find(serial);
  const auto known = std::ranges::find(headsets_, hello.text, [](const auto& one) { return one->id; });
  if (known != headsets_.end() && *known != there) {
    const Own<GroupHeadset> same = *known;
    if (there) {
      same->ways.insert(same->ways.end(), there->ways.begin(), there->ways.end());
      // Cables come first, since Probe and Pair use the first way.
      std::ranges::stable_partition(same->ways, IsCable);
      if (same->model.empty()) same->model = there->model;
      std::erase(headsets_, there);
    }
    there = same;
  }
  if (!there) return nullptr;
  there->id = hello.text;
  there->name = hello.name;
  // The number kept from its pairing replaces the one it was given when it was just a serial.
  if (const auto known = numbers_.find(there->id); known != numbers_.end()) there->number = known->second;
  return there;
}

// The id has to be set already, as the key is found by it. The headset isn't open yet after this:
// that takes the answer to the key, which Hear receives.
void HeadsetGroup::Keep(GroupHeadset& headset, std::shared_ptr<TrainerLine> line) {
  if (headset.line && headset.line != line) headset.line->End();
  headset.line = std::move(line);
  headset.heard = Now();
  headset.open = false;
  if (const auto key = keys_.find(headset.id); key != keys_.end()) return headset.line->Open(key->second);
  std::exchange(headset.line, nullptr)->End();
  headset.refused = NotPaired;
}

void HeadsetGroup::Hear(GroupHeadset& headset) {
  if (!headset.line) return;
  for (TrainerLine::News& news : headset.line->Take()) {
    headset.heard = Now();
    if (news.kind == TrainerLine::News::Hello) {
      // The line is taken off first, because it may turn out to belong to another entry. Recognise
      // finds that entry, and Keep gives it the line unless it has one. The rest of this news is
      // dropped, as `headset` may no longer be in the list.
      const std::shared_ptr<TrainerLine> line = std::exchange(headset.line, nullptr);
      const Own<GroupHeadset> same = Recognise(headset.ways.empty() ? "" : headset.ways[0], news);
      if (same && !same->line) return Keep(*same, line);
      return line->End();  // it has one already
    }
    if (news.kind == TrainerLine::News::Opened) {
      headset.open = true;
      headset.refused.clear();
      headset.TellWhatIsWatched();
    }
    if (news.kind == TrainerLine::News::Status) {
      // A status that can't be read leaves the last one in place, and one that doesn't mention
      // `worn` leaves that as it was.
      if (Reading<Json> status = ReadJson(news.text)) headset.status = std::move(*status);
      if (headset.status.contains("worn")) headset.worn = FlagOf(headset.status, "worn");
    }
    if (news.kind == TrainerLine::News::Refused) headset.refused = news.text;
    if (news.kind == TrainerLine::News::Lost) {
      // The line is gone after this, so nothing may follow in this loop.
      return headset.LoseLine(news.text);
    }
  }
}

Task<> HeadsetGroup::Probe(Own<GroupHeadset> headset) {
  // The headset is held by the argument, so it survives the wait even if it leaves the list. If
  // the bridge fails, the last probe stays.
  if (headset->ways.empty()) co_return;
  const auto printed = co_await Workers::Run([bridge = setup_.bridge, serial = headset->ways[0]] {
    return bridge.Shell(serial, std::string(StatusProbe::Command));
  });
  if (!printed) co_return;
  headset->probe = StatusProbe::Parse(*printed);
  // Its own status knows better; and not to know is no answer.
  if (headset->probe.Worn != WornState::Unknown && !headset->status.contains("worn")) {
    headset->worn = headset->probe.Worn == WornState::Worn;
  }
}

// ---- pairing

Task<std::string> HeadsetGroup::Pair(Own<GroupHeadset> headset) {
  // Returns an empty text when the headset is paired and open, or else the reason why not.
  headset->code.clear();
  if (headset->ways.empty()) co_return "It is not connected";
  const std::string serial = headset->ways[0], code = Crypto::HubSecurity::NewPairingCode();
  headset->code = code;
  const auto started = co_await Workers::Run([bridge = setup_.bridge, serial, code] {
    for (std::string_view permission : ShellCommand::SetupPermissions) {
      bridge.Shell(serial, ShellCommand::GrantPermission(AppPackage, permission));
    }
    bridge.Shell(serial, ShellCommand::AllowOverlay(AppPackage));
    // Permissions that can't be granted don't stop the pairing; the answer to this last command
    // alone decides. The app starts after them, so that it finds them in place.
    return bridge.Shell(serial, ShellCommand::StartHubWithCode(AppPackage, code));
  });
  if (!started) co_return started.why;
  // The shell may run well and still print that the start failed, so the text is searched too.
  if (const size_t error = started->find("Error"); error != std::string::npos) co_return started->substr(error, 200);
  // This line isn't put into the headset yet, so Update doesn't take its news and they can be read
  // here.
  const std::shared_ptr<TrainerLine> line = co_await Call(serial);
  if (!line) co_return "Quelt doesn't run there";
  std::optional<TrainerLine::News> news;
  const auto hear = [&] {
    for (TrainerLine::News& one : line->Take()) news = std::move(one);
    return news.has_value();
  };
  // Hello first, then the key.
  for (auto wanted : {TrainerLine::News::Hello, TrainerLine::News::Paired}) {
    // Emptied for each step, or the Hello would be taken for the answer to the code.
    news.reset();
    const bool answered = co_await Until(hear, 10);
    if (!answered || news->kind != wanted) {
      line->End();
      co_return answered ? news->text : "It doesn't answer";
    }
    if (wanted == TrainerLine::News::Hello) {
      // The entry may have been merged into another; the key and the number have to be stored
      // under that one.
      if (const Own<GroupHeadset> same = Recognise(serial, *news)) headset = same;
      line->Pair(code);
    }
  }
  // Stored before Keep, which looks the key up and would otherwise end the line as not paired.
  keys_[headset->id] = news->text;
  if (setup_.keep) setup_.keep(headset->id, news->text);
  numbers_[headset->id] = headset->number;
  if (setup_.keepNumber) setup_.keepNumber(headset->id, headset->number);
  Keep(*headset, line);
  co_await Until([headset] { return headset->Known(); }, 10);
  co_return headset->open ? "" : headset->refused;
}

// ---- orders

std::string HeadsetGroup::WhyMissing(const GroupHeadset& headset, double since, const Check& check) const {
  // An empty text means that the order is done. The reasons go from the line to the order itself:
  // without a line, or after a long silence, the status is too old for `check` to say anything.
  if (!headset.open) return headset.refused.empty() ? "There is no line to it" : headset.refused;
  const double age = Now() - headset.heard;
  if (age > SilentAfter) return Numbers::Fill("It hasn't been heard for {0:0} s", {age});
  if (headset.heard < since) return "It hasn't answered yet";
  const std::string refused = TextOf(headset.status, "refused");
  return refused.empty() ? check(headset) : refused;
}

Task<std::vector<HeadsetGroup::Missing>> HeadsetGroup::Order(Headsets who, Json order, Check check, double seconds) {
  const std::string text = WriteJson(order);
  for (const auto& headset : who) {
    if (headset->open) headset->line->Tell(text);
  }
  // A status that was on its way already says nothing about the order.
  const double since = Now() + 0.6;
  const auto why = [this, since, check](const auto& headset) { return WhyMissing(*headset, since, check); };
  // Nobody waits for those who refuse, nor for those who are away. A line that has just dropped may come back.
  const auto answered = [this, since, why](const auto& one) {
    // A closed line holds up the wait until the headset has been silent for longer than
    // SilentAfter. It still ends up among the missing if it isn't back.
    if (!one->open) return Now() - one->heard > SilentAfter;
    return why(one).empty() || (one->heard >= since && !TextOf(one->status, "refused").empty());
  };
  co_await Until([who, answered] { return std::ranges::all_of(who, answered); }, seconds);
  std::vector<Missing> missing;
  // The reasons are worked out anew after the wait, for those who answered as well as for those
  // whose time ran out.
  for (const auto& headset : who) {
    if (std::string reason = why(headset); !reason.empty()) missing.push_back({headset->Title(), std::move(reason)});
  }
  co_return missing;
}

Task<std::vector<HeadsetGroup::Missing>> HeadsetGroup::Join(Headsets who, int64_t scene, bool together,
                                                            double seconds) {
  std::map<const GroupHeadset*, std::string> before;
  // While a headset hasn't left yet, its status still says that it is in a room. Only a different
  // room than before shows that it went, unless it reports that it stays.
  for (const auto& headset : who) before[headset.Get()] = TextOf(headset->status, "room");
  const auto check = [before](const GroupHeadset& headset) -> std::string {
    if (std::string why = headset.NotSignedIn(); !why.empty()) return why;
    if (FlagOf(headset.status, "stays")) return "";
    if (!FlagOf(headset.status, "inRoom")) return "It is in no room";
    if (FlagOf(headset.status, "loading")) return "It is still loading";
    return TextOf(headset.status, "room") == before.at(&headset) ? "It is still where it was" : "";
  };
  Json order = {{"t", "quelt.join"}, {"scene", scene}, {"together", together}};
  // Nobody waits for those who can't go.
  std::vector<Missing> missing;
  Headsets asked;
  for (const auto& headset : who) {
    // Those without a line are passed on to Order all the same, which finds the reason or sees
    // them come back.
    std::string why = headset->open ? headset->NotSignedIn() : std::string();
    why.empty() ? asked.push_back(headset) : missing.push_back({headset->Title(), std::move(why)});
  }
  for (Missing& one : co_await Order(asked, std::move(order), check, seconds)) missing.push_back(std::move(one));
  if (!together) co_return missing;
  // A full room sends the rest into another one.
  std::map<std::string, int> rooms;
  // Counts the headsets in each room; the fullest one is where the group is. With five in one room
  // and two in another, those two are reported. If two rooms are equally full, the first by name
  // counts.
  for (const auto& headset : who) {
    if (std::string room = TextOf(headset->status, "room"); !room.empty()) ++rooms[room];
  }
  if (rooms.empty()) co_return missing;
  const auto largest = std::ranges::max_element(rooms, {}, [](const auto& room) { return room.second; });
  for (const auto& headset : who) {
    const std::string title = headset->Title(), room = TextOf(headset->status, "room");
    // Who is missing for another reason already isn't listed twice.
    if (std::ranges::count(missing, title, &Missing::headset) || room == largest->first) continue;
    missing.push_back({title, "It is in another room than the others"});
  }
  co_return missing;
}

Task<Reading<std::vector<HeadsetGroup::Scene>>> HeadsetGroup::FindScenes(Own<GroupHeadset> headset, std::string part) {
  using Found = Reading<std::vector<Scene>>;
  if (!headset->open) co_return Found::Failed(headset->refused.empty() ? "There is no line to it" : headset->refused);
  if (std::string why = headset->NotSignedIn(); !why.empty()) co_return Found::Failed(std::move(why));
  headset->line->Tell(WriteJson({{"t", "quelt.scenes"}, {"find", part}}));
  // As in Order, news from the first 0.6 s may have been on its way before the question.
  const double since = Now() + 0.6;
  const auto answer = [headset]() -> const Json& { return PartOf(headset->status, "scenes"); };
  // The answer repeats the words searched for, so that the scenes of an earlier search for
  // something else aren't taken for this one's.
  const bool answered = co_await Until(
      [=] { return headset->heard >= since && answer().contains("find") && TextOf(answer(), "find") == part; }, 20);
  if (!answered) co_return Found::Failed("It doesn't answer");
  std::vector<Scene> scenes;
  for (const Json& one : PartOf(answer(), "found"))
    scenes.push_back({IntOf(one, "id"), TextOf(one, "name"), TextOf(one, "space")});
  co_return scenes;
}

// ---- the report

void HeadsetGroup::Track() {
  const Moment now = setup_.date();
  // After a long gap everybody is first entered as not connected at the time of the last sample.
  // With samples at 10:00 and 10:20, the twenty minutes between don't count as time with the
  // headset.
  const auto track = [&](bool connected, Moment when) {
    for (const auto& headset : headsets_) {
      // The report goes by id, so a headset that has only a serial isn't in it yet.
      if (headset->id.empty()) continue;
      report_.Track({.Id = headset->id,
                     .Name = headset->name,
                     .Person = TextOf(headset->status, "user"),
                     .Model = headset->model.empty() ? std::nullopt : std::optional(headset->model),
                     .Connected = connected && !headset->ways.empty(),
                     .Worn = headset->worn.value_or(false),
                     .Battery = headset->probe.Battery.Level,
                     .App = headset->probe.Foreground.value_or(""),
                     .Scene = TextOf(headset->status, "scene")},
                    when);
    }
  };
  // Nobody knows what happened while this machine slept.
  if (trackedAt_ && now - *trackedAt_ > Asleep) track(false, *trackedAt_);
  track(true, now);
  trackedAt_ = now;
}

SessionReport HeadsetGroup::Report() const {
  // Works on a copy that ends at the last sample, so the session itself goes on and can be
  // reported again later.
  SessionReport copy = report_;
  copy.End(trackedAt_.value_or(copy.StartedUtc));
  return copy;
}

std::string HeadsetGroup::ReportTable() const {
  std::ostringstream table;
  Report().WriteCsv(table, std::vector<std::string_view>(setup_.reportColumns.begin(), setup_.reportColumns.end()));
  return table.str();
}

bool HeadsetGroup::WriteReport() {
  // Set before writing, so that a failure is tried again after a minute and not in the next
  // Update.
  written_ = Now();
  // Nothing to write counts as success.
  if (setup_.reportFile.empty() || report_.Headsets().empty()) return true;
  return Files::Write(setup_.reportFile, ReportTable());
}

}  // namespace Quelt::HeadsetHub
