/*
 * Finds the route for a request, learns who asks, runs the route, and turns what it throws into a
 * reply. Run decides by the kind of the route whether it gets a reading transaction, a writing one
 * whose answer is remembered, or none. Meanwhile the Call gathers news and changed rights, which
 * Answer passes on only after Run has returned, so nobody hears of work that was refused. Inner
 * lets one route use another within its own transaction, and hands what that gathered to the outer
 * Call.
 */
#include "service/routing/Routes.h"

#include "base/Log.h"
#include "base/Text.h"
#include "service/content/Uploads.h"
#include "service/net/Links.h"
#include "service/routing/Answers.h"
#include "service/routing/Backend.h"
#include "service/storage/LaidOver.h"

namespace {

// Empty segments are left out, so "/a//b/" is the same as "a/b".
std::vector<std::string> Segments(std::string_view path) {
  std::vector<std::string> segments;
  for (std::string& segment : Text::Split(path, "/")) {
    if (!segment.empty()) segments.push_back(std::move(segment));
  }
  return segments;
}

}  // namespace

HttpResponse Call::Write(const std::function<HttpResponse(Database&)>& work) const {
  // Run has already looked for an earlier answer when a route of the kind Works begins. Once looks
  // again inside the write, since the same request may have been finished in between.
  return backend.storage.Write([&](Database& database) { return Answers::Once(database, *this, work); }, Asker());
}

Storage::Asker Call::Asker() const {
  // Names the person if an earlier request with the same sign-in was noted, else where the request
  // came from.
  const std::string known = backend.askers.Of(request);
  return {known.empty() ? request.from : known, request.method + " " + request.path};
}

bool Call::IsFull() const { return !backend.IsFree(person) && backend.storageUse.IsFull(backend.storage, person.id); }

void Call::CheckRoom() const {
  if (IsFull()) throw StorageFull();
}

std::string Call::Keep(const Form::File& file) const {
  // Files may take what the person's other work leaves of the limit.
  const int64_t most = backend.IsFree(person)
                           ? std::numeric_limits<int64_t>::max()
                           : StorageUse::Most - backend.storageUse.BesideFiles(backend.storage, person.id);
  const auto size = static_cast<int64_t>(file.bytes.size());
  // A first look, which spares keeping a file that can't fit. Uploads::Note gets the same limit
  // inside the write, and has the last word.
  if (backend.storage.Read([&](Database& database) { return Uploads::BytesOf(database, person.id); }) > most - size)
    throw StorageFull();
  // A part of the request may lie in its upload; what a route has made itself doesn't.
  const bool isPart = std::ranges::any_of(form.files, [&](const Form::File& one) { return &one == &file; });
  // `isPart` compares addresses, so a copy of a part counts as made by the route, and is kept from
  // its bytes.
  const std::string link = isPart ? backend.files.Keep(file, request) : backend.files.Keep(file.name, file.bytes);
  const bool taken = backend.storage.Write(
      [&](Database& database) { return Uploads::Note(database, link, person.id, file.bytes.size(), most); }, Asker());
  if (taken) return link;
  backend.files.Drop(link);  // several came at once
  throw StorageFull();
}

std::string Call::Query(std::string_view name) const {
  auto found = request.query.find(name);
  return found == request.query.end() ? std::string() : found->second;
}

int64_t Call::Query(std::string_view name, int64_t without) const {
  int64_t number = ToNumber(Query(name));
  // A number that is missing, unreadable or 0 gives `without`.
  return number ? number : without;
}

void Routes::Reads(std::string_view path, InTransaction work, int traits) {
  Add(Kind::Reads, path, work, nullptr, traits);
}
void Routes::Writes(std::string_view path, InTransaction work, Preparation before) {
  Add(Kind::Writes, path, work, nullptr, Usual, before);
}
void Routes::Works(std::string_view path, OnItsOwn work, int traits) { Add(Kind::Works, path, nullptr, work, traits); }
void Routes::Public(std::string_view path, OnItsOwn work, int traits) {
  Add(Kind::Public, path, nullptr, work, traits);
}

void Routes::Add(Kind kind, std::string_view path, InTransaction inTransaction, OnItsOwn onItsOwn, int traits,
                 Preparation before) {
  size_t space = path.find(' ');
  Expect(space != std::string_view::npos, "A route begins with its method: " + std::string(path));
  Route route{
      kind,  std::string(path.substr(0, space)), Segments(path.substr(space + 1)), inTransaction, onItsOwn, traits,
      before};
  // Find compares in lower case, so the segments have to be stored that way.
  for (std::string& segment : route.segments) segment = Text::Lower(segment);
  for (const Route& other : routes_) {
    // Only equal patterns clash. "a/{}" and "a/b" may stand side by side, and Find chooses between
    // them.
    Expect(other.method != route.method || other.segments != route.segments, "Two routes: " + std::string(path));
  }
  routes_.push_back(std::move(route));
}

const Routes::Route* Routes::Find(const HttpRequest& request, std::vector<std::string>& parts) const {
  // The path has to begin with Base, whose length is cut off here.
  std::vector<std::string> asked = Segments(std::string_view(request.path).substr(std::strlen(Base)));
  std::vector<std::string> lower;
  for (const std::string& segment : asked) lower.push_back(Text::Lower(segment));
  const Route* best = nullptr;
  for (const Route& route : routes_) {
    // HEAD is answered by the route for GET.
    if (route.segments.size() != asked.size() || route.method != (request.method == "HEAD" ? "GET" : request.method)) {
      continue;
    }
    std::vector<std::string> found;
    bool fits = true;
    for (size_t i = 0; i < asked.size() && fits; ++i) {
      if (route.segments[i] == "{}") {
        // Takes the segment as it was asked, not in lower case, since names and keys may depend on
        // it.
        found.push_back(asked[i]);
      } else {
        fits = route.segments[i] == lower[i];
      }
    }
    // The route with the fewest placeholders wins: for "files/mine", "files/mine" with 0 beats
    // "files/{}" with 1. Between equals, the one added first stays.
    if (fits && (!best || found.size() < parts.size())) {
      best = &route;
      parts = std::move(found);
    }
  }
  return best;
}

int Routes::TraitsOf(const HttpRequest& request) const {
  std::vector<std::string> parts;
  const Route* route = Find(request, parts);
  return route ? route->traits : Usual;
}

HttpResponse Routes::Answer(Backend& backend, const HttpRequest& request) const {
  try {
    std::vector<std::string> parts;
    const Route* route = Find(request, parts);
    if (!route) return Reply::Refused({404, "not_ready", "There is no such route."});
    std::string own = Links::Own(request);
    Call call{backend, request, {}, std::move(parts), ReadForm(request, own)};
    HttpResponse response;
    try {
      response = Run(*route, call);
      backend.askers.Note(request, call.person.id);
    } catch (const Refusal& refusal) {
      // Run may have found out who asks before the route refused, so the sign-in is noted here
      // too. Note passes over a person of id 0.
      backend.askers.Note(request, call.person.id);
      if (refusal.isGuess && call.person.id) backend.guesses.Missed(call.person.id);
      // Goes on to the outer handlers, which make the reply.
      throw;
    }
    for (int64_t scene : call.rightsChanged) backend.rightsChanged(scene);
    for (const Call::News& news : call.news) backend.tell(news.person, news.event, news.data);
    // Comes after the answer was stored, so the table holds the body as it was before, and a
    // repeated request has its links treated with its own `own`.
    if (response.type == "application/json") response.body = Links::Sent(std::move(response.body), own);
    return response;
  } catch (const Refusal& refusal) {
    // For 401 the refusal's own reason and further fields are dropped.
    return refusal.status == 401 ? Reply::SignedOut() : Reply::Refused(refusal);
  } catch (const DatabaseFailure& failure) {
    // The log gets the exact failure, the asker only a general reason.
    Log::Error("[Service] " + request.method + " " + request.path + ": " + failure.what());
    if (failure.Full()) return Reply::Refused(DiskFull());
    if (failure.TooMuch())
      return Reply::Refused({413, "too_much", "This names more files and documents than can be kept at once."});
    return Reply::Refused({500, "failed", "The service could not do this."});
  } catch (const std::exception& failure) {
    Log::Error("[Service] " + request.method + " " + request.path + ": " + failure.what());
    return Reply::Refused({500, "failed", "The service could not do this."});
  }
}

Routes::Inner::Inner(Call& outer, std::string method, std::string_view path, Json body) : outer_(outer) {
  request_ = {.method = std::move(method), .path = Base + std::string(path.substr(0, path.find('?')))};
  if (const size_t query = path.find('?'); query != std::string_view::npos) {
    const std::string_view rest = path.substr(query + 1);
    // Reads a single pair: "list?limit=5" gives "limit" the value "5". Without "=", the bounds
    // keep substr within the text, and the value is empty.
    const size_t equals = std::min(rest.find('='), rest.size());
    request_.query[std::string(rest.substr(0, equals))] = rest.substr(std::min(equals + 1, rest.size()));
  }
  std::vector<std::string> parts;
  route_ = outer.backend.routes.Find(request_, parts);
  // Routes of the kinds Works and Public have no work for a transaction, so they can't be used
  // here.
  Expect(route_ && route_->inTransaction, "No route for a transaction: " + request_.path);
  Form form;
  form.json = body.is_null() ? Json::object() : std::move(body);
  call_.reset(new Call{outer.backend, request_, outer.person, std::move(parts), std::move(form)});
  // Runs when the Inner is made, not in Run, so that one made ahead of the transaction has its
  // preparation done outside of it.
  if (route_->before) route_->before(*call_);
}

HttpResponse Routes::Inner::Run(Database& database) {
  // Taken anew, since the outer route may have learned who asks only after this Inner was made.
  call_->person = outer_.person;
  HttpResponse response = route_->inTransaction(*call_, database);
  outer_.rightsChanged.insert(outer_.rightsChanged.end(), call_->rightsChanged.begin(), call_->rightsChanged.end());
  for (Call::News& news : call_->news) outer_.news.push_back(std::move(news));
  return response;
}

HttpResponse Routes::Run(const Route& route, Call& call) const {
  Storage& storage = call.backend.storage;
  auto work = [&](Database& database) {
    // Who asks is looked up in the same transaction as the work, so both see the same state.
    call.person = asker(database, call.request);
    call.backend.guesses.CheckMisses(call.person.id);
    return route.inTransaction(call, database);
  };
  switch (route.kind) {
    case Kind::Reads: return storage.Read(work);
    case Kind::Writes: {
      const auto prepare = [&] {
        if (!route.before) return;
        // This read ends before the preparation begins, so a slow one holds no transaction open.
        storage.Read([&](Database& database) { call.person = asker(database, call.request); });
        route.before(call);
      };
      const auto write = [&](Database& database) {
        // Asked again, because the sign-in may have ended during the preparation.
        call.person = asker(database, call.request);
        call.backend.guesses.CheckMisses(call.person.id);
        return Answers::Once(database, call, [&](Database&) { return route.inTransaction(call, database); });
      };
      return WritePrepared(prepare, [&] { return storage.Write(write, call.Asker()); });
    }
    case Kind::Works: {
      // A repeated request gets its earlier answer before any work begins. New answers are stored
      // only if the route writes through Call::Write.
      const std::optional<HttpResponse> earlier = storage.Read([&](Database& database) {
        call.person = asker(database, call.request);
        return Answers::Find(database, call);
      });
      if (earlier) return *earlier;
      call.backend.guesses.CheckMisses(call.person.id);
      break;
    }
    // Nobody is looked up here, so `call.person` stays as Answer made it.
    case Kind::Public: break;
  }
  return route.onItsOwn(call);
}
