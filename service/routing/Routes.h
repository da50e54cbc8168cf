#pragma once
#include <any>
#include <functional>

#include "service/net/Form.h"
#include "service/net/Reply.h"
#include "service/storage/Storage.h"

class Backend;

struct Person {
  int64_t id = 0;
  std::string name;
  bool admin = false;
};

// One request on its way through a route.
struct Call {
  Backend& backend;
  const HttpRequest& request;
  Person person;                   // who asks; nobody on public routes
  std::vector<std::string> parts;  // what stood in the path for each {}
  Form form;
  const Json& body = form.json;
  // The scenes in which somebody may now do more or less: their rooms hear it once that is written.
  std::vector<int64_t> rightsChanged = {};
  struct News {
    int64_t person;
    std::string event;
    Json data;
  };
  std::vector<News> news = {};
  // The result of the route's work before its write.
  std::any prepared = {};
  // For all devices of a person, once what this call writes is on the disk.
  void Tell(int64_t who, std::string event, Json data) { news.push_back({who, std::move(event), std::move(data)}); }

  // For routes that leave the transactions to their function: the one in which the request takes effect. It does so
  // once, however often it comes.
  HttpResponse Write(const std::function<HttpResponse(Database&)>& work) const;
  Storage::Asker Asker() const;
  // Before a write that adds to what whoever asks keeps here: throws when that is too much.
  void CheckRoom() const;
  bool IsFull() const;  // the same, for those who may still save something
  // Keeps a file for whoever asks, as long as there is room for more of theirs. Answers its link.
  std::string Keep(const Form::File& file) const;

  int64_t Number(size_t part) const { return ToNumber(parts[part]); }
  std::string Query(std::string_view name) const;
  int64_t Query(std::string_view name, int64_t without) const;
};

// The routes below "/API/v1". A feature adds one with a line that names its path and one function:
//
//   routes.Reads("GET /tps/getAll/{}", MySpaces);
//
// Reads and Writes run the function in one transaction, which a Refusal undoes, with the asker's sign-in checked in
// it. Everybody's writes wait for each other: what takes time is prepared before, and kept in the call. Works leaves
// the transactions to the function: for files and other slow work. Public asks for no sign-in. A Slow one tries
// passwords, and one of Documents waits for other programs, which read uploads or take letters: both get threads where
// nobody else waits for them. A Page
// is shown by a browser; a Large one may answer megabytes, so that nobody gets many of them at once.
class Routes {
 public:
  using InTransaction = HttpResponse (*)(Call&, Database&);
  using OnItsOwn = HttpResponse (*)(Call&);
  using Preparation = void (*)(Call&);
  enum Trait { Usual = 0, Slow = 1, Page = 2, Large = 4, Documents = 8 };
  void Reads(std::string_view path, InTransaction work, int traits = Usual);
  void Writes(std::string_view path, InTransaction work, Preparation before = nullptr);
  void Works(std::string_view path, OnItsOwn work, int traits = Usual);
  void Public(std::string_view path, OnItsOwn work, int traits = Usual);
  // The person who sent a request; a Refusal of 401 when nobody is signed in.
  std::function<Person(Database&, const HttpRequest&)> asker;

  class Inner;

  static constexpr char Base[] = "/API/v1";
  HttpResponse Answer(Backend& backend, const HttpRequest& request) const;
  int TraitsOf(const HttpRequest& request) const;

 private:
  enum class Kind { Reads, Writes, Works, Public };
  struct Route {
    Kind kind;
    std::string method;
    std::vector<std::string> segments;  // in lower case; {} stands for any
    InTransaction inTransaction = nullptr;
    OnItsOwn onItsOwn = nullptr;
    int traits = Usual;
    Preparation before = nullptr;
  };
  void Add(Kind kind, std::string_view path, InTransaction inTransaction, OnItsOwn onItsOwn, int traits = Usual,
           Preparation before = nullptr);
  const Route* Find(const HttpRequest& request, std::vector<std::string>& parts) const;
  HttpResponse Run(const Route& route, Call& call) const;

  std::vector<Route> routes_;
};

// Does what a route of Reads or Writes does, for the person of `outer` and in a transaction that is open: for features
// that act for people. What the route prepares is done as this is made: make it before your write. Both throw the
// route's Refusals. What others are to hear of it is left in `outer`.
class Routes::Inner {
 public:
  Inner(Call& outer, std::string method, std::string_view path, Json body = {});
  Inner(const Inner&) = delete;
  HttpResponse Run(Database& database);

 private:
  Call& outer_;
  HttpRequest request_;
  const Route* route_ = nullptr;
  std::unique_ptr<Call> call_;
};
