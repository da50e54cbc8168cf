/*
 * Runs the backend and the room server inside the test, behind one HTTP server that can spoil its
 * answers. Requests from the program come in through Hear, which notes them, holds or counts them
 * by the plans set with When, and then passes them to the backend or to Spoiled. What the test
 * itself adds goes straight to the backend, past plans and notes. Leave and Return take down and
 * rebuild the servers only, so the backend and the folder last as long as the object. The notes
 * and plans are shared with the server's threads and need the lock.
 */
#include "tests/support/app/MoodyService.h"

#include <unistd.h>

#include "app/backend/client/Online.h"
#include "base/Log.h"
#include "base/data/Files.h"
#include "service/rooms/RoomServer.h"
#include "service/routing/Backend.h"
#include "service/seed/Seed.h"
#include "service/spaces/Offers.h"

namespace {

std::string RouteOf(const HttpRequest& request) {
  return request.path.starts_with(Routes::Base) ? request.path.substr(std::strlen(Routes::Base)) : request.path;
}

}  // namespace

MoodyService::MoodyService() {
  std::string folder = (std::filesystem::temp_directory_path() / "quelt-moody-XXXXXX").string();
  // mkdtemp writes the real name over the six X, so it needs a string of our own that it may
  // change.
  Expect(mkdtemp(folder.data()), "No folder for the service: " + folder);
  folder_ = folder;
  backend_ = std::make_unique<Backend>(folder_ / "data");
  // Has to come before the next lines, as it fills in the address that they hand on.
  Return();
  backend_->address = address_;
  Online::Use({address_});
}

MoodyService::~MoodyService() {
  // The servers call into the backend, so they go first. The folder goes last, when the backend
  // has been destroyed.
  Leave();
  backend_.reset();
  std::filesystem::remove_all(folder_);
}

void MoodyService::Return() {
  // A second call changes nothing while the server is up.
  if (server_) return;
  leaving_ = false;
  rooms_ = std::make_unique<RoomServer>(
      [this](std::string_view ticket) {
        // The same empty answer that a ticket without a holder gets below.
        if (refusesTickets) return std::string();
        Person holder = backend_->HolderOfTicket(ticket);
        return holder.id ? std::to_string(holder.id) : std::string();
      },
      [this](const std::string&, int64_t) {
        // Read anew at each call, so a change of the flag doesn't touch rights that were given out
        // before.
        const bool makes = !letsOnlyPlay;
        return RoomRights{true, makes, makes, makes, makes, makes};
      });
  rooms_->offers = [this](int64_t scene) {
    return backend_->storage.Read([&](Database& database) { return OffersOf(database, scene); });
  };
  backend_->present = [this](const std::string& room) { return rooms_->WhoIsIn(room); };
  backend_->guests = [this](const std::string& room) { return rooms_->Guests(room); };
  rooms_->Open(folder_ / "data");
  server_ = std::make_unique<Server>([this](const HttpRequest& request) { return Hear(request); });
  rooms_->Serve(*server_);
  std::string wrong = server_->Open({.port = port_.number, .folder = folder_, .plain = true});
  Expect(wrong.empty(), "The service can't open: " + wrong);
  address_ = "http://127.0.0.1:" + std::to_string(port_.number);
}

void MoodyService::Leave() {
  if (!server_) return;
  {
    // Set under the lock, so that a thread between its check and its sleep can't miss the news.
    // Requests that Silent holds are let go this way before the server closes.
    std::lock_guard hold(lock_);
    leaving_ = true;
  }
  changed_.notify_all();
  server_->Close();
  rooms_->Close();
  server_.reset();
  rooms_.reset();
}

void MoodyService::ForgetRooms() {
  // SQLite keeps the last two beside a database with a write-ahead log, and they belong to it, so
  // all three go together. A file that isn't there is no error.
  for (const char* file : {"rooms.db", "rooms.db-wal", "rooms.db-shm"})
    std::filesystem::remove(folder_ / "data" / file);
}

void MoodyService::When(std::string route, Mood mood, int times) {
  {
    std::lock_guard hold(lock_);
    // A new plan for the same route replaces the old one with its count. Waking everybody
    // afterwards lets held requests look at the new plan.
    plans_.insert_or_assign(std::move(route), Plan{mood, times});
  }
  changed_.notify_all();
}

// Speaks as the person added last, whose token it sends. As it doesn't pass through Hear, no mood
// spoils it and Asked doesn't count it.
Json MoodyService::Ask(const std::string& route, const Json& record) {
  HttpResponse answer =
      backend_->Answer({.method = "POST",
                        .path = Routes::Base + route,
                        .headers = {{"content-type", "application/json"}, {"authorization", "Bearer " + token_}},
                        .body = record.dump()});
  Expect(answer.status == 200, route + ": " + answer.body);
  return ReadJson(answer.body).OrDefault();
}

void MoodyService::AddPerson(const std::string& name) {
  token_ = Ask("/users/register", {{"Nom", "Tester"},
                                   {"Prenom", name},
                                   {"Username", name},
                                   {"Password", "secret of " + name},
                                   {"Email", name + "@example.org"}})["token"];
  Ask("/tutorials/edit", {{"tutorial_pc", 1}});  // nobody wants to show them around
}

Json MoodyService::AddSpace(const std::string& title, const std::string& scene, int files,
                            const std::string& password) {
  Json space = Ask("/tps/add", {{"Titre", title}, {"See", password.empty() ? 1 : 3}, {"Password", password}})["id"];
  Json id = Ask("/scenes/add", {{"idTp", space}, {"Titre", scene}, {"Visibility", "listed"}})["id"];
  // Approval is written straight into the database, as adding the scene doesn't ask for it.
  backend_->storage.Write([&](Database& database) {
    database.Run("UPDATE scenes SET approval = 'approved' WHERE id = ?", id.get<std::string>());
  });
  Json documents = Json::array(), paths = Json::array();
  for (int i = 0; i < files; ++i) {
    // File 0 is 5000 times "a", file 1 5000 times "b", so a test can tell by the bytes which one
    // it got.
    std::string file =
        backend_->files.Keep("file" + std::to_string(i) + ".bin", std::string(5000, static_cast<char>('a' + i)));
    paths.push_back(file.substr(file.find("/files/")));
    documents.push_back({{"Titre", "File"},
                         {"Type", "AUDIO"},
                         {"Added", "0"},
                         {"Fichier", file},
                         {"randomNumber", std::to_string(10000001 + i)}});
  }
  Ask("/scenes/saveObjects", {{"Id", id}, {"Documents", documents}});
  return {{"Id", id}, {"IdTPS", space}, {"Titre", scene}, {"files", paths}};
}

void MoodyService::AddFiles(int count) {
  // One stored file serves all the pictures. The number behind the question mark makes their links
  // differ. With a count of 250, folders 0 and 1 get a hundred each and folder 2 gets fifty.
  const std::string link = backend_->files.Keep("picture.png", "no picture");
  backend_->storage.Write([&](Database& database) {
    for (int i = 0; i < count; ++i) {
      database.Run(
          "INSERT INTO library (owner, title, description, type, file, pages, folder)"
          " VALUES ((SELECT max(id) FROM people), ?, 'What it shows', 'IMG', ?, 0, ?)",
          "Picture " + std::to_string(i), link + "?" + std::to_string(i), "Folder " + std::to_string(i / 100));
    }
  });
}

void MoodyService::AddWorld(const std::string& name) {
  backend_->storage.Write([&](Database& database) {
    database.Run("INSERT INTO worlds (identifier, name, image) VALUES (?, ?, '')", name, name);
  });
}

void MoodyService::Stock() {
  backend_->localAccounts = true;
  Seed::Stock(*backend_);
}

// Counts the exact route, while plans go by its beginning: "/tps" here leaves out "/tps/list".
int MoodyService::Asked(std::string_view route) {
  std::lock_guard hold(lock_);
  return static_cast<int>(
      std::ranges::count_if(heard_, [&](const HttpRequest& request) { return RouteOf(request) == route; }));
}

// Gives a copy, as the list may grow on another thread once the lock is released. If nobody asked,
// the request is empty.
HttpRequest MoodyService::Last(std::string_view route) {
  std::lock_guard hold(lock_);
  auto last = std::find_if(heard_.rbegin(), heard_.rend(),
                           [&](const HttpRequest& request) { return RouteOf(request) == route; });
  return last == heard_.rend() ? HttpRequest{} : *last;
}

std::string MoodyService::Mail() const {
  std::vector<std::string> letters = Files::List(folder_ / "data" / "mail");
  return letters.empty() ? "" : Files::Read(folder_ / "data" / "mail" / letters.back()).value_or("");
}

// ---- on the server's threads

MoodyService::Plan* MoodyService::PlanFor(std::string_view route) {
  // The map runs from greater to smaller, so "/tps/list" comes before "/tps" and the closer plan
  // wins.
  for (auto& [begin, plan] : plans_) {
    if (route.starts_with(begin)) return &plan;
  }
  return nullptr;
}

HttpResponse MoodyService::Hear(const HttpRequest& request) {
  std::string route = RouteOf(request);
  Mood mood = Well;
  {
    std::unique_lock hold(lock_);
    heard_.push_back(request);
    // Only a Silent plan with times left holds a request. The plan is looked up at each waking,
    // since When may have replaced it meanwhile.
    changed_.wait(hold, [&] {
      Plan* plan = PlanFor(route);
      return leaving_ || !plan || plan->mood != Silent || plan->times < 1;
    });
    // Looked up again after the wait: a held request takes the mood that followed, so if Broken
    // replaced Silent it gets the 500. Each request uses up one of the times.
    if (Plan* plan = PlanFor(route); plan && plan->times > 0) {
      --plan->times;
      mood = plan->mood;
    }
    // With 3, the third, sixth and ninth request heard are dropped, unless a plan has already
    // given them another mood.
    if (int every = losesEvery; every > 0 && mood == Well && heard_.size() % static_cast<size_t>(every) == 0)
      mood = Dropped;
  }
  // Outside of the lock, so that a slow answer holds up neither other requests nor the test's
  // questions.
  return mood == Well || mood == Silent ? backend_->Answer(request) : Spoiled(mood, request);
}

HttpResponse MoodyService::Spoiled(Mood mood, const HttpRequest& request) {
  switch (mood) {
    case Well:
    case Silent: break;
    case Broken: return {.status = 500, .body = R"({"error":"Something broke"})"};
    case Page: return {.status = 502, .type = "text/html", .body = "<html><body>Bad gateway</body></html>"};
    case Portal: return {.type = "text/html", .body = "<html><body>Welcome to our hotel</body></html>"};
    case Half:
    case Dropped: {
      // The backend does the work first, so whatever was asked for has happened although the
      // answer arrives broken.
      HttpResponse whole = backend_->Answer(request);
      std::string half = whole.file ? Files::Read(*whole.file).value_or("") : whole.body;
      half.resize(half.size() / 2);
      // Only a body held in memory can end early as a well-formed answer. Half of a file goes out
      // as Dropped does.
      if (mood == Half && !whole.file) return {.type = whole.type, .body = half};
      char length[24];
      // Chunk lengths are hexadecimal: half of a 5000-byte file is 2500 bytes, written as 9c4.
      std::snprintf(length, sizeof length, "%zx\r\n", half.size());
      // The next piece has no length.
      return {.type = whole.type,
              .headers = {{"Transfer-Encoding", "chunked"}},
              .body = length + half + "\r\nno length\r\n"};
    }
    case Empty: return {};
    case Full: return {.status = 507, .body = R"({"success":false,"error":"The disk is full","reason":"disk_full"})"};
    case Expired: return {.status = 401, .body = R"({"error":"Invalid or expired token"})"};
  }
  return {};
}
