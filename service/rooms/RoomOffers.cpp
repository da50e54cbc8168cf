// Which things people may place who can't edit: copies of what is here already. Scripts and dispensers make them on
// everybody's device, so the room can't know which of them did; but they never bring a file that neither the room nor
// its scene has.
#include "base/Text.h"
#include "base/data/Json.h"
#include "rooms/wire/OwnFiles.h"
#include "service/net/Links.h"
#include "service/rooms/Room.h"

namespace {

static_assert(std::string_view(OwnFiles) == Links::Here);
constexpr std::string_view Describes = "RPC_Photon_Props_and_spawn";  // name, file, kind, record
constexpr size_t File = 1, Record = 3;
// So much is remembered; in a room that has had more, anything passes.
constexpr size_t MostOffers = 20000, LongestOffer = 2000;

// All that receivers would fetch to show a thing.
std::vector<std::string> FilesOf(const RoomValue& arguments) {
  const RoomList* list = arguments.As<RoomList>();
  std::vector<std::string> files;
  if (!list || list->size() <= Record) return files;
  files.push_back((*list)[File].Or<std::string>(""));
  const Reading<Json> record = ReadJson((*list)[Record].Or<std::string>(""));
  if (!record || !record->is_object()) return files;
  for (const auto& [key, value] : record->items()) {
    for (const char* file : {"Fichier", "File", "OBJFile", "MTLFile"}) {
      if (value.is_string() && Text::EqualIgnoringCase(key, file)) files.push_back(value.get<std::string>());
    }
    if (!value.is_array() || !Text::EqualIgnoringCase(key, "pages")) continue;
    for (const Json& page : value) files.push_back(TextOf(page, "url"));
  }
  return files;
}

// Templates in folders come with the program: people, plain elements, pieces of kits. The others are whole places.
std::string PlaceOf(const RoomValue& spawned) {
  const RoomTable* table = spawned.As<RoomTable>();
  const std::string* made = table ? table->Get<std::string>("prefabname") : nullptr;
  return made && made->find('/') == std::string::npos ? *made : "";
}

}  // namespace

void Room::NoteOffers() {
  for (const auto& [number, kept] : state_->kept()) {
    if (kept.code == Protocol::Spawned) {
      Offer({PlaceOf(kept.content)});
    } else if (kept.code < 0 && kept.name.ends_with(Describes)) {
      Offer(FilesOf(kept.Arguments()));
    }
  }
  ReadOffers();
}

// Names stay in this list: somebody whose line was down may still have a copy of a thing that has gone.
void Room::Offer(const std::vector<std::string>& names, const std::string& by) {
  for (const std::string& name : names) {
    if (name.empty() || name.size() > LongestOffer || offers_.size() >= MostOffers || offers_.contains(name)) continue;
    if (!by.empty() && !state_->Remember(by, 2 * name.size() + 100)) return;
    offers_.insert(name);
    // Makers name the service's own files by the address that they use, and copies by none.
    const size_t host = name.find("://"), path = host == std::string::npos ? host : name.find('/', host + 3);
    if (path != std::string::npos) offers_.insert(OwnFiles + name.substr(path + 1));
  }
}

// Everything that waits for the scene's files goes on then.
void Room::ReadOffers() {
  if (std::exchange(readsOffers_, true)) return;
  const auto read = [self = weak_from_this()] {
    const auto room = self.lock();
    if (!room || room->ended_) return;
    room->offersReadAt_ = NetLoop::Now();
    room->front_.ReadOffers(room->scene_, [self, loop = &room->loop_](Front::Offers saved) {
      loop->Do([self, saved = std::move(saved)] {
        if (const auto still = self.lock()) still->TakeOffers(saved);
      });
    });
  };
  const double wait = offersReadAt_ + OffersEvery - NetLoop::Now();
  if (wait <= 0) return read();
  loop_.After(wait, read);
}

void Room::TakeOffers(const Front::Offers& saved) {
  readsOffers_ = false;
  anythingPasses_ = !saved;
  if (saved) Offer(*saved);
  for (int32_t actor : std::exchange(waitForOffers_, {})) {
    const auto member = members_.find(actor);
    if (member != members_.end() && member->second.peer) std::shared_ptr(member->second.peer)->Release();
  }
}

bool Room::KnowsOffer(const std::string& name) const {
  return name.empty() || offers_.contains(name) || offers_.size() >= MostOffers;
}

// Whether he would place something of which the room has never heard.
bool Room::BringsUnknown(const Peer& peer, Protocol::Say what, WireReader record) const {
  if (peer.may & Rights::Edit) return false;
  if (what == Protocol::Say::Sure) {
    record.Count();
    what = static_cast<Protocol::Say>(record.Byte());
  }
  const auto content = [&] {  // after those who are to hear it
    if (static_cast<Protocol::To>(record.Byte()) == Protocol::To::Some) {
      const uint64_t some = what == Protocol::Say::Call ? 1 : std::min<uint64_t>(record.Count(), record.rest().size());
      for (uint64_t i = 0; i < some; ++i) record.Int();
    }
    record.Byte();  // whether it is kept
    const std::string_view bytes = record.Skip();
    return record.Whole() ? WireReader(bytes).Get() : RoomValue();
  };
  if (what == Protocol::Say::Event)
    return record.Byte() == Protocol::Spawned && !May(peer, Rights::Master) && !KnowsOffer(PlaceOf(content()));
  if (what != Protocol::Say::Call) return false;
  record.Int();  // the view
  if (!record.Text().ends_with(Describes) || (!scene_ && peer.actor == master_)) return false;
  return !std::ranges::all_of(FilesOf(content()), [&](const std::string& file) { return KnowsOffer(file); });
}

bool Room::MayPlace(const Peer& peer, const RoomValue& spawned) {
  const std::string place = PlaceOf(spawned);
  if (peer.may & Rights::Edit) Offer({place}, peer.user);
  return May(peer, Rights::Edit | Rights::Master) || IsOffered(place);
}

bool Room::MayDescribe(const Peer& peer, std::string_view call, std::string_view arguments) {
  if (!call.ends_with(Describes)) return true;
  const std::vector<std::string> files = FilesOf(WireReader(arguments).Get());
  if (peer.may & Rights::Edit) {
    Offer(files, peer.user);
    return true;
  }
  // A ready-made space has no makers: there it is the one who decides.
  return (!scene_ && peer.actor == master_) ||
         std::ranges::all_of(files, [&](const std::string& file) { return IsOffered(file); });
}
