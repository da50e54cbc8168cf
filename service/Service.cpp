#include "service/Service.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "base/Log.h"
#include "base/data/Files.h"
#include "service/accounts/Keys.h"
#include "service/seed/Seed.h"
#include "service/sessions/Sessions.h"
#include "service/spaces/Offers.h"
#include "service/spaces/Removal.h"
#include "service/spaces/Rights.h"
#include "service/storage/FileNames.h"

namespace {

// The rooms of a scene ask what its page asks. Without a scene only administrators have more.
RoomRights RightsIn(Database& database, const Person& person, int64_t scene, bool localAccounts) {
  // Local accounts are anybody's on this machine: those who stroll about share one, each with a name of their own.
  const std::string name = localAccounts ? "" : person.name;
  if (scene == TourRoom) return {true, person.admin, true, true, person.admin, person.admin, false, name};
  if (!scene) return {true, person.admin, person.admin, person.admin, person.admin, person.admin, false, name};
  try {
    const SceneRights rights = SceneToEnter(database, person, scene);
    return {true, rights.owns(person), rights.mayScript, rights.mayEdit, rights.mayHost, person.admin, false, name};
  } catch (const Refusal&) {
    const bool gone = !database.Ask("SELECT 1 FROM scenes WHERE id = ? AND space <> ?", scene, Removal::Nowhere).Next();
    return {false, false, false, false, false, false, gone};
  }
}

RoomRights RightsOf(Database& database, const std::string& user, int64_t scene, bool localAccounts) {
  const Person person = Keys::PersonOf(database, ToNumber(user));
  RoomRights rights = RightsIn(database, person, scene, localAccounts);
  rights.isNew = !person.admin &&
                 database.Ask("SELECT 1 FROM people WHERE id = ? AND signedUp > unixepoch() - 86400", person.id).Next();
  return rights;
}

// Files that open rooms use. What stands in a room may not be saved yet.
std::set<std::string> FilesInRooms(const std::filesystem::path& rooms) {
  std::set<std::string> names;
  Database database(rooms, Database::Use::Read);
  for (Rows rows = database.Ask("SELECT value FROM state UNION ALL SELECT value FROM unreadable"); rows.Next();)
    names.merge(FileNamesIn(rows.Text(0)));
  return names;
}

// The person who is signed in with a key, or 0.
int64_t HolderOf(Backend& backend, const std::string& key) {
  const HttpRequest asks{.headers = {{"authorization", "Bearer " + key}}};
  try {
    return backend.storage.Read([&](Database& database) { return backend.routes.asker(database, asks).id; });
  } catch (const Refusal&) {
    return 0;
  }
}

// A name and a port, without a path: links to files are the service's address with theirs.
bool IsSite(std::string_view url) {
  const size_t name = url.starts_with("https://") ? 8 : url.starts_with("http://") ? 7 : url.size();
  return name < url.size() && url.find_first_not_of(
                                  "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ"
                                  "0123456789.-:[]",
                                  name) == std::string_view::npos;
}

// Rooms or files of people. A first start that was cut off has left its own beside them.
bool HoldsWork(const std::filesystem::path& folder) {
  std::error_code missing;
  if (exists(folder / Seed::Unfinished)) return false;
  return exists(folder / "rooms.db") ||
         std::filesystem::directory_iterator(folder / "files", missing) != std::filesystem::directory_iterator();
}

}  // namespace

Service::Service()
    : rooms_(
          [this](std::string_view ticket) {
            Person holder = backend_->HolderOfTicket(ticket);
            return holder.id ? std::to_string(holder.id) : std::string();
          },
          [this](const std::string& user, int64_t scene) {
            return backend_->storage.Read(
                [&](Database& database) { return RightsOf(database, user, scene, backend_->localAccounts); });
          }),
      lines_([this](const std::string& key) { return HolderOf(*backend_, key); }),
      server_([this](const HttpRequest& request) {
        return Agents::Owns(request.path) ? agents_->Answer(request) : backend_->Answer(request);
      }) {}

Service::~Service() {
  if (agents_) agents_->Close();  // it answers on lines that the server still has
  server_.Close();
  rooms_.Close();
  presence_.reset();
  lines_.Close();
  if (lock_ >= 0) close(lock_);
}

std::string Service::Open(const Settings& settings) {
  try {
    return Begin(settings);
  } catch (const DatabaseFailure& failure) {
    if (failure.Full()) return "the disk is full that holds " + settings.data.string();
    if (!failure.Damaged()) return failure.what();
    return (settings.data / "quelt.db").string() + " is damaged (" + failure.what() + "): restore it from a backup";
  } catch (const Refusal& failure) {
    return failure.error;
  } catch (const std::exception& failure) {
    return failure.what();
  }
}

std::string Service::Begin(const Settings& settings) {
  settings_ = settings;
  std::error_code problem;
  create_directories(settings.data, problem);
  if (problem || access(settings.data.c_str(), W_OK | X_OK) != 0) {
    return "cannot write into the folder " + settings.data.string();
  }
  lock_ = open((settings.data / "in-use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (lock_ < 0) return "cannot write into the folder " + settings.data.string();
  if (flock(lock_, LOCK_EX | LOCK_NB) != 0) return "another service already works in " + settings.data.string();
  const bool here = settings.address.starts_with("127.") || settings.address == "::1";
  if (settings.localAccounts && (!here || settings.proxy))
    return "local accounts are only for a service that this machine alone reaches";
  const bool everywhere = settings.address == "0.0.0.0" || settings.address == "::";
  if (settings.url.empty() && (settings.proxy || everywhere))
    return "letters and files need its address as people know it: --url https://quelt.example.org";
  if (!settings.url.empty() && !IsSite(settings.url))
    return "\"" + settings.url + "\" is no address like https://quelt.example.org";
  const std::filesystem::path database = settings.data / "quelt.db";
  const bool empty = exists(database) && file_size(database) == 0;
  // Rooms are written once everything has begun: before that, an empty file is what a cut-off first start left.
  if (empty && exists(settings.data / "rooms.db")) {
    return database.string() + " is empty, although it was in use: put it back, or remove it to begin anew";
  }
  if (!exists(database) && HoldsWork(settings.data)) {
    return database.string() + " is missing, although people have worked here. Restore it from a backup, or empty " +
           settings.data.string() + " to begin anew";
  }
  if (settings.localAccounts && (empty || !exists(database))) Seed::Plant(settings.data);
  backend_ = std::make_unique<Backend>(settings.data);
  backend_->localAccounts = settings.localAccounts;
  backend_->studioKey = settings.studioKey;
  backend_->sendmail = settings.sendmail;
  Seed::Stock(*backend_);
  backend_->people = [this] { return rooms_.People(); };
  backend_->signedOut = [this](int64_t person) {
    rooms_.SignedOut(person);
    lines_.SignedOut(person);
  };
  backend_->rightsChanged = [this](int64_t scene) { rooms_.RightsChanged(scene); };
  backend_->present = [this](const std::string& room) { return rooms_.WhoIsIn(room); };
  backend_->sessionEnded = [this](const std::string& room) { rooms_.SessionEnded(room); };
  rooms_.left = [this](const std::string& room, const std::string& user, const RoomTable& values) {
    KeepWhatWasLeft(backend_->storage, room, ToNumber(user), values);
  };
  backend_->guests = [this](const std::string& room) { return rooms_.Guests(room); };
  backend_->around = [this](int64_t person) { return rooms_.Around(person); };
  rooms_.answered = [this](const std::string& user, std::string_view question, std::string_view said) {
    return backend_->given.Take(ToNumber(user), question, said);
  };
  rooms_.offers = [this](int64_t scene) -> std::optional<std::vector<std::string>> {
    try {
      return backend_->storage.Read([&](Database& database) { return OffersOf(database, scene); });
    } catch (const std::exception& failure) {
      Log::Error("[Service] What scene " + std::to_string(scene) + " is made of can't be read: " + failure.what());
      return std::nullopt;
    }
  };
  backend_->shown = [this](int64_t person, int64_t by, const std::set<std::string>& documents) {
    return rooms_.WasShown(person, by, documents);
  };
  rooms_.Open(settings.data);
  backend_->fileUses.others = [file = settings.data / "rooms.db"] { return FilesInRooms(file); };
  backend_->fileUses.Begin();
  rooms_.Serve(server_);
  backend_->tell = [this](int64_t person, const std::string& event, const Json& data) {
    lines_.Tell(person, event, data);
  };
  lines_.Serve(server_);
  presence_ = std::make_unique<Presence>(*backend_, [this] { return lines_.People(); });
  agents_ = std::make_unique<Agents>(
      *backend_,
      AgentTools::Rooms{[this](int64_t person) { return rooms_.SeatsOf(person); },
                        [this](int64_t scene, const std::string& page) { return rooms_.WhoEdits(scene, page) != 0; }});
  agents_->Serve(server_);
  server_.admit = [this](const HttpRequest& head, size_t length) {
    return Agents::Owns(head.path) ? agents_->Admit(head, length) : backend_->Admit(head, length);
  };
  server_.effort = [this](const HttpRequest& request) { return backend_->EffortOf(request); };
  std::string trouble = server_.Open({.address = settings.address,
                                      .port = settings.port,
                                      .folder = settings.data,
                                      .plain = settings.plain,
                                      .proxy = settings.proxy,
                                      .site = settings.url,
                                      .forBrowsers = here && !settings.plain && settings.url.empty()});
  if (!trouble.empty()) return trouble;
  backend_->address = !settings.url.empty()       ? settings.url
                      : server_.portForBrowsers() ? "http://127.0.0.1:" + std::to_string(server_.portForBrowsers())
                                                  : Address();
  // The file "address" tells others who find the folder in use where this service listens.
  const std::string place = settings.data / "address", line = Address() + "\n";
  if (Files::Read(place) != line && !Files::Write(place, line)) return "cannot write into " + settings.data.string();
  return {};
}

std::string Service::MakeAdministrator(const std::filesystem::path& folder, const std::string& username) {
  const std::filesystem::path file = folder / "quelt.db";
  if (!exists(file)) return "no service has worked in " + folder.string();
  try {
    // A service that runs there reads this with the next request.
    if (Database(file, Database::Use::Read).Run("UPDATE people SET admin = 1 WHERE username = ?", username)) return {};
  } catch (const DatabaseFailure& failure) {
    return failure.what();
  }
  return "nobody has an account with the name \"" + username + "\"";
}

std::string Service::Address() const {
  bool six = settings_.address.find(':') != std::string::npos;
  return (settings_.plain ? "http://" : "https://") + (six ? "[" + settings_.address + "]" : settings_.address) + ":" +
         std::to_string(port());
}
