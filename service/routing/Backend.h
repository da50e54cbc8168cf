#pragma once
#include <filesystem>
#include <functional>
#include <map>

#include "service/content/FileStore.h"
#include "service/content/FileUses.h"
#include "service/net/Server.h"
#include "service/routing/Askers.h"
#include "service/routing/GivenAnswers.h"
#include "service/routing/Guesses.h"
#include "service/routing/Routes.h"
#include "service/routing/StorageUse.h"
#include "service/routing/WhatIsHere.h"
#include "service/storage/Storage.h"

// Everything that the service answers to a request: accounts, spaces, the library, files. Knows no sockets, so tests
// ask it directly. Requests may come from many threads at once.
class Backend {
 public:
  explicit Backend(const std::filesystem::path& place);  // throws when the folder can't be used
  HttpResponse Answer(const HttpRequest& request);
  // Asked before a large body is taken: strangers have little to say, and only files are really large. An answer turns
  // it down.
  Server::Admission Admit(const HttpRequest& head, size_t length);
  Server::Admission LetIn(const Person& person, size_t length);  // the same, where it is known who asks
  Server::Effort EffortOf(const HttpRequest& request) const;

  // With little room left on its disk, the service takes nothing large and nobody new. So people can go on with what
  // they do, and tidy up. docs/service/backup leaves as much.
  std::function<bool()> isDiskLow = [this] {
    std::error_code failed;
    const std::filesystem::space_info disk = space(folder, failed);
    return !failed && disk.available < std::min<uintmax_t>(disk.capacity / 10, 4'000'000'000);
  };

  // The reason why it can't answer anything now, if there is one.
  std::optional<HttpResponse> Trouble() const;

  // The person who came to the rooms with a ticket; id 0 when it is wrong or over.
  Person HolderOfTicket(std::string_view ticket);

  const std::filesystem::path folder;
  std::string address = "https://localhost";  // where browsers reach its pages
  // Lets the people of a first start in, whose passwords everybody knows: only where nobody else can ask.
  bool localAccounts = false;
  std::string studioKey;  // with which other programs open the avatar studio; empty: none may
  std::string sendmail;   // the program that takes letters, with its options; empty: see Letters
  Guesses guesses;
  StorageUse storageUse;
  bool IsFree(const Person& person) const { return person.admin || localAccounts; }  // may keep as much as they like
  Askers askers;
  GivenAnswers given;  // by the chat-bot
  // Tells all devices of a person something.
  std::function<void(int64_t person, const std::string& event, const Json& data)> tell = [](int64_t, const std::string&,
                                                                                            const Json&) {};
  // How many people are in the rooms of each scene ("scene:7") and ready-made space right now.
  std::function<std::map<std::string, int, std::less<>>()> people = [] {
    return std::map<std::string, int, std::less<>>();
  };
  // Everybody who has been in a room that is open, by its name; none where there is no such room.
  std::function<std::optional<std::vector<int64_t>>(const std::string& room)> guests = [](const std::string&) {
    return std::optional<std::vector<int64_t>>();
  };
  std::function<Present(const std::string& room)> present = [](const std::string&) { return Present(); };
  // The room in which somebody is; none while they are in none.
  std::function<std::optional<WhatIsHere>(int64_t person)> around = [](int64_t) { return std::optional<WhatIsHere>(); };
  // Told when the session in a room has ended.
  std::function<void(const std::string& room)> sessionEnded = [](const std::string&) {};
  // Told when all keys of a person have ended.
  std::function<void(int64_t person)> signedOut = [](int64_t) {};
  // Told when people may do more or less in the rooms of a scene.
  std::function<void(int64_t scene)> rightsChanged = [](int64_t) {};
  // Whether somebody is, or has been, in an open room in which another one has named any of these documents.
  std::function<bool(int64_t person, int64_t by, const std::set<std::string>& documents)> shown =
      [](int64_t, int64_t, const std::set<std::string>&) { return false; };
  Storage storage;
  FileStore files;
  FileUses fileUses;
  Routes routes;
};
