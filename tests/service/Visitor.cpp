/*
 * Gives the tests a temporary folder and a caller that hands requests straight to Backend::Answer.
 * Send builds the request from a path with its query and from the visitor's own fields; Get, Post
 * and Register go through it, and each leaves the status of the last answer behind. Register also
 * keeps the token, so the visitor's later requests are signed in.
 */
#include "tests/service/Visitor.h"

#include <unistd.h>

Place::Place() {
  std::string name = (std::filesystem::temp_directory_path() / "quelt-test-XXXXXX").string();
  // mkdtemp writes over the six X in place, so it needs a buffer that it may change.
  folder = mkdtemp(name.data());
}

Place::~Place() { std::filesystem::remove_all(folder); }

namespace {

std::string Encoded(std::string_view text) {
  std::string encoded;
  for (char c : text) {
    // Room for the percent sign, two digits and the closing null: a quotation mark becomes %22.
    char part[4];
    std::snprintf(part, sizeof part, "%%%02X", static_cast<unsigned char>(c));
    encoded += std::isalnum(static_cast<unsigned char>(c)) ? std::string(1, c) : part;
  }
  return encoded;
}

}  // namespace

HttpResponse Visitor::Send(std::string method, std::string path, std::string type, std::string body) const {
  HttpRequest request{.method = std::move(method), .body = std::move(body), .from = from};
  // The query keeps its question mark: /a?x=1&y=2 splits into /a and ?x=1&y=2. It is a view into
  // path, which must therefore stay unchanged until the loop has ended.
  std::string_view query = std::string_view(path).substr(std::min(path.find('?'), path.size()));
  request.path = path.substr(0, path.size() - query.size());
  while (!query.empty()) {
    // Takes off the question mark in the first round and an ampersand in later ones.
    query.remove_prefix(1);
    std::string_view pair = query.substr(0, query.find('&'));
    size_t equals = std::min(pair.find('='), pair.size());
    // A name without an equals sign gets an empty value. Values are passed on as written, without
    // decoding.
    request.query[std::string(pair.substr(0, equals))] = pair.substr(std::min(equals + 1, pair.size()));
    query.remove_prefix(pair.size());
  }
  request.headers["host"] = "localhost:8443";
  if (!language.empty()) request.headers["accept-language"] = language;
  if (!token.empty()) request.headers["authorization"] = "Bearer " + token;
  if (!type.empty()) request.headers["content-type"] = type;
  HttpResponse response = backend.Answer(request);
  status = response.status;
  return response;
}

Json Visitor::Get(const std::string& path) const { return Json::parse(Send("GET", "/API/v1" + path).body); }

Json Visitor::Post(const std::string& path, const Json& record) const {
  return Json::parse(
      Send("POST", "/API/v1" + path, "application/x-www-form-urlencoded", "json=" + Encoded(record.dump())).body);
}

Json Visitor::Register(const std::string& name) {
  Json user = Post("/users/register", {{"Nom", "Tester"},
                                       {"Prenom", name},
                                       {"Email", name + "@example.org"},
                                       {"Username", name},
                                       {"Password", "secret of " + name}});
  token = TextOf(user, "token");
  id = WholeOf(user, "Id");
  return user;
}
