/*
 * Runs whole Service objects inside the test program and speaks to them over real connections. A
 * request moves on only while the Web is pumped, so Finish, or a loop like it, has to drive each
 * one to its end. Open answers with an empty string when it succeeded and with a reason otherwise,
 * and much here checks those reasons: damaged, empty or missing data, and settings that do not go
 * together. The longer tests follow links out of letters, first on one machine and then behind a
 * proxy with a mail program.
 */
#include <fstream>

#include "base/Text.h"
#include "base/data/Base64.h"
#include "base/data/Files.h"
#include "rooms/web/WebRequest.h"
#include "service/Service.h"
#include "tests/service/Visitor.h"

namespace {

struct ServiceTest : testing::Test {
  Place place;
  Web web;

  // The request advances on this very thread, in Pump. The pause of a millisecond keeps the
  // waiting from taking up a whole processor.
  void Finish(WebRequest& request) {
    Task<> done = request.Send(web);
    while (!done.Done()) {
      web.Pump();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  // A POST carries the field that the page for a new password expects, so the links from letters
  // can be answered with it directly.
  Own<WebRequest> Ask(const std::string& method, const std::string& url) {
    auto request = Make<WebRequest>(method, url);
    if (method == "POST") request->SetForm({{"password", "a new one"}});
    Finish(*request);
    return request;
  }
};

}  // namespace

TEST_F(ServiceTest, NoticesWhatHappenedToItsData) {
  {
    // The block ends this service before its database file is overwritten below.
    Service service;
    ASSERT_EQ(service.Open({.data = place.folder}), "");
    web.Trust(service.Address(), Certificate::PublicPart(place.folder));
    EXPECT_EQ(Ask("GET", service.Address() + "/API/v1/tps/update")->status, 200);
    // The folder is moved, not deleted, so it can be put back for the later steps. For the service
    // it comes to the same: its path no longer exists.
    std::filesystem::rename(place.folder, place.folder.string() + "-gone");
    Own<WebRequest> refused = Ask("GET", service.Address() + "/API/v1/tps/update");
    EXPECT_EQ(refused->status, 503);
    EXPECT_NE(refused->body.find("deleted while it ran"), std::string::npos) << refused->body;
    std::filesystem::rename(place.folder.string() + "-gone", place.folder);
  }
  // A mebibyte of x lacks the header of an SQLite file, so it cannot pass for a database.
  ASSERT_TRUE(Files::Write((place.folder / "quelt.db").string(), std::string(1 << 20, 'x')));
  std::string why = Service().Open({.data = place.folder});
  EXPECT_NE(why.find("quelt.db is damaged"), std::string::npos) << why;
  // No bytes at all is a case of its own, because SQLite takes an empty file for a new database
  // and would start afresh without complaint.
  std::filesystem::resize_file(place.folder / "quelt.db", 0);
  why = Service().Open({.data = place.folder});
  EXPECT_NE(why.find("quelt.db is empty"), std::string::npos) << why;
  // A disk is missing, or half of a backup was restored: whoever began anew there would delete the files.
  std::filesystem::remove(place.folder / "quelt.db");
  // The other contents of the folder are still there, so neither setting may lead to a new
  // beginning.
  for (const bool localAccounts : {false, true}) {
    why = Service().Open({.data = place.folder, .localAccounts = localAccounts});
    EXPECT_NE(why.find("quelt.db is missing"), std::string::npos) << why;
  }
  // Once the whole folder is gone there is nothing left to lose, and Open may start anew.
  std::filesystem::remove_all(place.folder);
  EXPECT_EQ(Service().Open({.data = place.folder}), "");
}

// Browsers warn of a certificate that nobody has signed.
TEST_F(ServiceTest, PagesOpenInABrowserWithoutAWarning) {
  Service service;
  ASSERT_EQ(service.Open({.data = place.folder}), "");
  web.Trust(service.Address(), Certificate::PublicPart(place.folder));
  // The account is needed first, since a letter goes only to an address that belongs to somebody.
  auto user = Make<WebRequest>("POST", service.Address() + "/API/v1/users/register");
  user->SetForm(
      {{"json", R"({"Nom":"Tester","Prenom":"Ada","Username":"ada","Password":"secret","Email":"ada@example.org"})"}});
  Task<> done = user->Send(web);
  while (!done.Done()) web.Pump();
  auto letter = Make<WebRequest>("POST", service.Address() + "/API/v1/users/recoverPassword");
  letter->SetForm({{"json", R"({"Email":"ada@example.org"})"}});
  done = letter->Send(web);
  while (!done.Done()) web.Pump();
  // A directory has no fixed order, but a single letter was asked for, so the first entry is the
  // one.
  std::ifstream stream(std::filesystem::directory_iterator(place.folder / "mail")->path());
  std::string text{std::istreambuf_iterator<char>(stream), {}};
  // The letter names the loopback address with plain http, where no certificate comes into play
  // and so no browser can warn of one.
  size_t at = text.find("http://127.0.0.1:");
  ASSERT_NE(at, std::string::npos) << text;
  const std::string link = text.substr(at, text.find('\n', at) - at), root = link.substr(0, link.find("/API"));

  Own<WebRequest> page = Ask("GET", link);
  EXPECT_EQ(page->status, 200);
  EXPECT_EQ(page->Answer("content-type"), "text/html; charset=utf-8");
  EXPECT_EQ(Ask("POST", link)->status, 200);
  // Nothing else is said without encryption.
  EXPECT_EQ(Ask("GET", root + "/API/v1/tps/update")->status, 404);
  EXPECT_EQ(Ask("POST", root + "/API/v1/users/connect")->status, 404);
}

// On a machine of its own, behind a proxy that passes on what people ask at the school's address.
TEST_F(ServiceTest, ASchoolBeginsWithAnEmptyFolderAndAnAdministrator) {
  const std::string url = "https://quelt.example.org", mailer = place.folder / "mailer";
  // This mail program saves its standard input beside itself, in a file named after its second
  // argument, which is the receiver's address. A later letter to the same person therefore
  // replaces the earlier one.
  ASSERT_TRUE(Files::Write(mailer, "#!/bin/sh\ncat >\"$(dirname \"$0\")/$2\"\n"));
  // A freshly written file may not be run until it is given the right to.
  std::filesystem::permissions(mailer, std::filesystem::perms::owner_all);
  Service service;
  ASSERT_EQ(service.Open({.data = place.folder, .plain = true, .proxy = true, .sendmail = mailer, .url = url}), "");
  const auto ask = [&](const std::string& path, const Json& record, const std::string& token = "") {
    auto request = Make<WebRequest>("POST", service.Address() + "/API/v1" + path);
    // The Host is not the public name, as can happen behind a proxy, so the links checked below
    // can get theirs only from the url setting. The visitor's own address travels in
    // X-Forwarded-For.
    request->headers = {{"Host", "127.0.0.1"}, {"X-Forwarded-For", "10.0.0.7"}, {"Authorization", "Bearer " + token}};
    request->SetForm({{"json", WriteJson(record)}});
    Finish(*request);
    return ReadJson(request->body).OrDefault();
  };
  // Where the link in somebody's latest letter leads, as the proxy asks for it.
  const auto linkFor = [&](const std::string& address) {
    const std::string letter = Files::Read(place.folder / address).value_or("");
    std::string text;
    // The body begins after the first empty line and is Base64, of which each line can be decoded
    // alone because it holds whole groups of four characters. A letter that is absent or has no
    // empty line gives an empty text, and the check below reports it.
    for (const std::string& line : Text::Lines(letter.substr(std::min(letter.find("\n\n"), letter.size())))) {
      const std::vector<uint8_t> part = Base64::Decode(line);
      text.append(part.begin(), part.end());
    }
    const size_t at = text.find(url + "/API/");
    EXPECT_NE(at, std::string::npos) << letter << text;
    // No proxy stands in between here, so the public address is exchanged for the one the service
    // listens on, and the path with its key stays as it was.
    return at == std::string::npos
               ? ""
               : service.Address() + text.substr(at + url.size(), text.find('\n', at) - at - url.size());
  };
  const auto account = [](const char* name) {
    return Json{{"Nom", "Tester"},
                {"Prenom", name},
                {"Username", name},
                {"Password", "first one"},
                {"Email", name + std::string("@example.org")}};
  };
  // The account that a first start plants on a private machine must not open a school's service.
  EXPECT_EQ(TextOf(ask("/users/connect", {{"Username", "mila"}, {"Password", "hello mila"}}), "token"), "");
  EXPECT_NE(TextOf(ask("/users/register", account("head")), "token"), "");
  EXPECT_NE(TextOf(ask("/users/register", account("ada")), "token"), "");
  // This works on the folder while the service is running, without a request to it. An empty
  // answer means success; an unknown name gets a reason.
  EXPECT_EQ(Service::MakeAdministrator(place.folder, "head"), "");
  EXPECT_NE(Service::MakeAdministrator(place.folder, "nobody"), "");

  ask("/users/recoverPassword", {{"Email", "ada@example.org"}});
  // Ask sends "a new one" as the password, and the next line signs in with it.
  EXPECT_EQ(Ask("POST", linkFor("ada@example.org"))->status, 200);
  const std::string ada = TextOf(ask("/users/connect", {{"Username", "ada"}, {"Password", "a new one"}}), "token");
  ASSERT_NE(ada, "");

  const Json worlds = ask("/UnityEnvironments/getAll", Json::object(), ada);
  ASSERT_GT(worlds.size(), 2u);
  // Pictures have to be named under the public address too, although the request came to the local
  // one.
  EXPECT_TRUE(TextOf(worlds[0], "image").starts_with(url + "/")) << worlds[0];
  const std::string space = TextOf(ask("/tps/add", {{"Titre", "Biology"}, {"Categorie", "1"}, {"See", 1}}, ada), "id");
  const std::string scene = TextOf(
      ask("/scenes/add", {{"idTp", space}, {"Titre", "Cells"}, {"environnementUnity", worlds[1]["id"]}}, ada), "id");
  const Json entered = PartOf(ask("/scenes/detailsScene/" + scene, {{"limit", 10}}, ada), "data");
  // The scene asked for the second world, so a service that fell back on the first would be
  // noticed here.
  EXPECT_EQ(TextOf(PartOf(entered, "environnementUnity"), "identifier"), TextOf(worlds[1], "identifier"));

  ask("/scenes/requestApproval", {{"Id", scene}, {"Message", "For the ninth grade"}}, ada);
  // The letter went to head, who was made administrator above. The request has no Authorization
  // header: the key in the link is enough to decide.
  auto approve = Make<WebRequest>("POST", linkFor("head@example.org"));
  approve->SetForm({{"answer", "accepted"}});
  Finish(*approve);
  EXPECT_EQ(approve->status, 200);
  EXPECT_EQ(TextOf(PartOf(ask("/scenes/approvalStatus", {{"Id", scene}}, ada), "data"), "Status"), "approved");
  EXPECT_TRUE(std::filesystem::is_empty(place.folder / "mail")) << "keys lie about after their letters went out";

  // Administrators see a request in the program as well: it counts also when no letter can leave.
  ASSERT_TRUE(Files::Write(mailer, "#!/bin/sh\necho \"no route to the mail server\" >&2\nexit 1\n"));
  // Set once more for the new program, which fails and complains on its error output.
  std::filesystem::permissions(mailer, std::filesystem::perms::owner_all);
  const std::string other = TextOf(ask("/scenes/add", {{"idTp", space}, {"Titre", "Leaves"}}, ada), "id");
  // The service runs in this process, so what it logs can be caught here. The failed letter shows
  // up there, while the answer to the visitor still says "sent".
  testing::internal::CaptureStderr();
  const Json sent = ask("/scenes/requestApproval", {{"Id", other}, {"Message", "For the tenth grade"}}, ada);
  EXPECT_EQ(TextOf(PartOf(sent, "data"), "Status"), "sent") << sent;
  const std::string log = testing::internal::GetCapturedStderr();
  EXPECT_NE(log.find("no route to the mail server"), std::string::npos) << log;
}

TEST_F(ServiceTest, WantsToKnowTheAddressThatLettersName) {
  EXPECT_NE(Service().Open({.data = place.folder, .address = "0.0.0.0"}).find("--url"), std::string::npos);
  EXPECT_NE(Service().Open({.data = place.folder, .plain = true, .proxy = true}).find("--url"), std::string::npos);
  const Service::Settings known{
      .data = place.folder, .plain = true, .proxy = true, .localAccounts = true, .url = "https://quelt.example.org"};
  // Nothing else is wanting in these settings, so the reason given must be that local accounts do
  // not go with a proxy.
  EXPECT_NE(Service().Open(known).find("local accounts"), std::string::npos);
  // Three ways to be wrong: no scheme, no host, and a path after the host.
  for (const char* wrong : {"quelt.example.org", "https://", "https://quelt.example.org/quelt"})
    EXPECT_NE(Service().Open({.data = place.folder, .url = wrong}), "") << wrong;
}
