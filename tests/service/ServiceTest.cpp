#include <fstream>

#include "rooms/web/WebRequest.h"
#include "service/Service.h"
#include "tests/service/Visitor.h"

namespace {

struct ServiceTest : testing::Test {
  Place place;
  Web web;

  Own<WebRequest> Ask(const std::string& method, const std::string& url) {
    auto request = Make<WebRequest>(method, url);
    if (method == "POST") request->SetForm({{"password", "a new one"}});
    Task<> done = request->Send(web);
    while (!done.Done()) {
      web.Pump();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return request;
  }
};

}  // namespace

TEST_F(ServiceTest, NoticesWhatHappenedToItsData) {
  {
    Service service;
    ASSERT_EQ(service.Open({.data = place.folder}), "");
    web.Trust(service.Address(), Certificate::PublicPart(place.folder));
    EXPECT_EQ(Ask("GET", service.Address() + "/API/v1/tps/update")->status, 200);
    std::filesystem::rename(place.folder, place.folder.string() + "-gone");
    Own<WebRequest> refused = Ask("GET", service.Address() + "/API/v1/tps/update");
    EXPECT_EQ(refused->status, 503);
    EXPECT_NE(refused->body.find("deleted while it ran"), std::string::npos) << refused->body;
    std::filesystem::rename(place.folder.string() + "-gone", place.folder);
  }
  std::filesystem::resize_file(place.folder / "quelt.db", 0);
  std::string why = Service().Open({.data = place.folder});
  EXPECT_NE(why.find("quelt.db is empty"), std::string::npos) << why;
  std::filesystem::remove(place.folder / "quelt.db");
  EXPECT_EQ(Service().Open({.data = place.folder}), "");
}

// Browsers warn of a certificate that nobody has signed.
TEST_F(ServiceTest, PagesOpenInABrowserWithoutAWarning) {
  Service service;
  ASSERT_EQ(service.Open({.data = place.folder}), "");
  web.Trust(service.Address(), Certificate::PublicPart(place.folder));
  auto user = Make<WebRequest>("POST", service.Address() + "/API/v1/users/register");
  user->SetForm(
      {{"json", R"({"Nom":"Tester","Prenom":"Ada","Username":"ada","Password":"secret","Email":"ada@example.org"})"}});
  Task<> done = user->Send(web);
  while (!done.Done()) web.Pump();
  auto letter = Make<WebRequest>("POST", service.Address() + "/API/v1/users/recoverPassword");
  letter->SetForm({{"json", R"({"Email":"ada@example.org"})"}});
  done = letter->Send(web);
  while (!done.Done()) web.Pump();
  std::ifstream stream(std::filesystem::directory_iterator(place.folder / "mail")->path());
  std::string text{std::istreambuf_iterator<char>(stream), {}};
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
