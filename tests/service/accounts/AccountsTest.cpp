/*
 * Checks how accounts are made, signed in to, recovered and guarded against guessing, with
 * Visitors that call a Backend directly. Each test has a folder and a backend of its own, so
 * nothing carries over. Visitors differ by their token and by their address, so one person can
 * appear on several devices and one guesser in many places. Several limits come from the constants
 * in Guesses. Where a letter has to arrive or a secret must not be stored, the files in the folder
 * are read as well.
 */
#include <fstream>
#include <thread>

#include "base/data/Files.h"
#include "tests/service/Visitor.h"

TEST(Accounts, SignInWithTheRightPasswordAloneAndGoOnWithoutIt) {
  // Declared before the backend, so that the backend is gone before the folder is deleted.
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend}, stranger{backend};
  Json registered = ada.Register("ada");
  EXPECT_EQ(registered["Result"], true);
  EXPECT_EQ(registered["Password"], nullptr);

  // Neither the spaces around the name nor its capital letter matter.
  Json user = stranger.Post("/users/connect", {{"Username", " Ada "}, {"Password", "secret of ada"}});
  EXPECT_EQ(user["Id"], registered["Id"]);
  EXPECT_NE(user["token"], registered["token"]);
  // A wrong password, none at all, and a name that nobody has: each gets status 400 and an error
  // text. The empty list for Email shows that this field is not blamed.
  for (Json wrong : {Json{{"Username", "ada"}, {"Password", "secret of bob"}}, Json{{"Username", "ada"}},
                     Json{{"Username", "bob"}, {"Password", "secret of bob"}}}) {
    Json refused = stranger.Post("/users/connect", wrong);
    EXPECT_EQ(stranger.status, 400);
    EXPECT_FALSE(TextOf(refused, "error").empty());
    EXPECT_EQ(refused["Email"], Json::array());
  }

  // A refresh key is exchanged for a new one each time it is used here, and the answer carries the
  // account again.
  Json again = stranger.Post("/users/refreshTokenLogin", {{"refreshToken", user["refreshToken"]}});
  EXPECT_EQ(again["Username"], "ada");
  EXPECT_NE(again["refreshToken"], user["refreshToken"]);
  // Each key opens its own door alone.
  EXPECT_EQ(stranger.Post("/users/refreshTokenLogin", {{"refreshToken", user["token"]}})["Result"], false);
  // A refused refresh is told by Result alone and has status 200, unlike a refused token in the
  // header, which gives 401 below.
  EXPECT_EQ(stranger.status, 200);
  stranger.token = TextOf(user, "refreshToken");
  EXPECT_EQ(stranger.Get("/avatars/me"), Json({{"error", "Invalid or expired token"}}));
  EXPECT_EQ(stranger.status, 401);
}

// A device that others use next.
TEST(Accounts, WhoSignsOutLeavesNoKeyBehind) {
  Place place;
  Backend backend(place.folder);
  Visitor here{backend}, elsewhere{backend};
  const Json user = here.Register("ada");
  elsewhere.token =
      TextOf(elsewhere.Post("/users/connect", {{"Username", "ada"}, {"Password", "secret of ada"}}), "token");
  const std::string ticket = TextOf(here.Post("/photon/ticket", Json::object()), "ticket");
  EXPECT_TRUE(backend.HolderOfTicket(ticket).id);
  // Three things have to end here: the token in the header, the refresh key and the ticket. The
  // token of the other device came from a sign-in of its own and must go on working.
  here.Post("/users/signOut", {{"refreshToken", user["refreshToken"]}, {"ticket", ticket}});
  EXPECT_EQ(here.status, 200);
  here.Get("/avatars/me");
  EXPECT_EQ(here.status, 401);
  EXPECT_EQ(here.Post("/users/refreshTokenLogin", {{"refreshToken", user["refreshToken"]}})["Result"], false);
  EXPECT_FALSE(backend.HolderOfTicket(ticket).id);
  elsewhere.Get("/avatars/me");
  EXPECT_EQ(elsewhere.status, 200);
}

TEST(Accounts, NobodyPassesForSomebodyElse) {
  Place place;
  Backend backend(place.folder);
  Visitor visitor{backend};
  visitor.Register("mila");
  visitor.Register("PaulOlin");
  // Except for the last, each of these resembles one of the two names above. Among the means are
  // letters of other scripts, characters that cannot be seen, wide forms, and shapes that look
  // alike, such as 1 for l or rn for m.
  const char* others[]{"m\u0456la",     "MIL\u0410",
                       "mi\u200Bla",    "mila\u00AD",
                       "\u2060mila",    "m\u00ADi\u200Dla",
                       "m\u0269la",     "\uFF4D\uFF49la",
                       "\U0001D426ila", "mi1a",
                       "Pau10lin",      "\u0420aulOlin",
                       "PauIOlin",      "rnila",
                       "mi\u0307la",    "m\u0131\u0307la",
                       "mi\u200Ala",    "mila\u2800",
                       "mi\u04CFa",     "\u2800\u3164\u2800\u2800"};  // the last one shows nothing at all
  int number = 0;
  // Names that got through are collected, so a failure shows them all together and not just the
  // first.
  std::string passed;
  for (const char* name : others) {
    // Each attempt has an email address of its own. One that was already taken would be refused as
    // well and hide what became of the name.
    const Json answer = visitor.Post("/users/register", {{"Nom", "Li"},
                                                         {"Prenom", "O"},
                                                         {"Username", name},
                                                         {"Password", "abcd"},
                                                         {"Email", std::to_string(++number) + "@b.cd"}});
    if (visitor.status == 200) passed += std::string(name) + " ";
  }
  EXPECT_EQ(passed, "");
  // Names with letters of their own are welcome.
  for (const char* name : {"milan", "Мила", "Mïla Ö", "Παύλος", "美拉美", "أميرة"}) {
    visitor.Post("/users/register", {{"Nom", "Li"},
                                     {"Prenom", "O"},
                                     {"Username", name},
                                     {"Password", "abcd"},
                                     {"Email", std::to_string(++number) + "@b.cd"}});
    EXPECT_EQ(visitor.status, 200) << name;
  }
}

TEST(Accounts, ARefusedRegistrationNamesItsFields) {
  Place place;
  Backend backend(place.folder);
  Visitor visitor{backend};
  visitor.Register("ada");
  Json good{{"Nom", "Li"}, {"Prenom", "O"}, {"Username", "ada2"}, {"Password", "abc"}, {"Email", "a@b.c"}};
  struct {
    const char *field, *value;
  } cases[] = {
      {"Nom", ""},       {"Prenom", "   "},    {"Username", "ADA"}, {"Password", "ab"}, {"Email", "Ada@Example.org"},
      {"Email", "a@.c"}, {"Email", "a b@c.d"}, {"Email", "@b.c"}};
  for (auto& [field, value] : cases) {
    Json asked = good;
    asked[field] = value;
    Json refused = visitor.Post("/users/register", asked);
    EXPECT_EQ(visitor.status, 400) << value;
    for (const char* each : {"Nom", "Prenom", "Username", "Password", "Email"}) {
      // The field at fault holds one message and the other four hold empty lists, so a program can
      // show the message beside its field.
      EXPECT_EQ(refused[each].size(), std::string(each) == field ? 1u : 0u) << value << ", " << each;
    }
  }
  // The refusals must not have left anything behind: the name and address of the good registration
  // are still free.
  Json made = visitor.Post("/users/register", good);
  EXPECT_EQ(made["Result"], true);
  // The answer may have been lost: asked again, it is the same account, for who knows its password.
  EXPECT_EQ(visitor.Post("/users/register", good)["Id"], made["Id"]);
  good["Password"] = "another";
  EXPECT_EQ(visitor.Post("/users/register", good)["Username"].size(), 1u);
}

TEST(Accounts, ATicketNamesItsHolderAndNoSecretIsStored) {
  Place place;
  std::vector<std::string> secrets{"secret of ada"};
  {
    // The block closes the backend before the files are read, so that what it held back has been
    // written by then.
    Backend backend(place.folder);
    Visitor ada{backend};
    ada.Register("ada");
    // Capitals and a doubled slash in the path make no difference, and the body may be JSON itself
    // instead of the form field that Post sends.
    HttpResponse answer = ada.Send("POST", "/api/V1//Photon/TICKET", "application/json", R"({"platform":"windows"})");
    std::string ticket = TextOf(Json::parse(answer.body), "ticket");
    EXPECT_EQ(backend.HolderOfTicket(ticket).id, ada.id);
    EXPECT_EQ(backend.HolderOfTicket(ticket).name, "ada");
    // A token is not a ticket. Whatever is not a valid ticket yields id 0, the empty text
    // included.
    EXPECT_EQ(backend.HolderOfTicket(ada.token).id, 0);
    EXPECT_EQ(backend.HolderOfTicket("").id, 0);
    secrets.insert(secrets.end(), {ticket, ada.token});
  }
  std::string files;
  for (auto& file : std::filesystem::directory_iterator(place.folder)) {
    if (!file.is_regular_file()) continue;
    std::ifstream stream(file.path(), std::ios::binary);
    files.append(std::istreambuf_iterator<char>(stream), {});
  }
  // Shows that the search works: the email address is stored readably and must be found, or
  // finding no secret below would prove nothing.
  EXPECT_NE(files.find("ada@example.org"), std::string::npos);
  for (const std::string& secret : secrets) EXPECT_EQ(files.find(secret), std::string::npos);
}

TEST(Accounts, AForgottenPasswordIsReplacedThroughTheMailAlone) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend}, anybody{backend};
  ada.Register("ada");
  anybody.Post("/users/recoverPassword", {{"Email", "bob@example.org"}});
  EXPECT_EQ(anybody.status, 404);
  // The address is matched without regard to capitals.
  EXPECT_TRUE(anybody.Post("/users/recoverPassword", {{"Email", "Ada@example.org"}}).contains("message"));

  // The unknown address above must not have led to a letter, so the first entry is taken for
  // ada's.
  std::ifstream stream(std::filesystem::directory_iterator(place.folder / "mail")->path());
  std::string letter{std::istreambuf_iterator<char>(stream), {}};
  size_t link = letter.find("/API/v1/users/newPassword?");
  ASSERT_NE(link, std::string::npos);
  std::string page = letter.substr(link, letter.find('\n', link) - link);
  constexpr char Form[] = "application/x-www-form-urlencoded";
  // One character too many is enough to make the link worthless, with the same answer as for a
  // link already used.
  EXPECT_EQ(anybody.Send("POST", page + "0", Form, "password=mine+now").status, 410);
  // A password that is refused does not use up the link, and ada stays signed in until the change
  // succeeds.
  EXPECT_EQ(anybody.Send("POST", page, Form, "password=a").status, 400);
  ada.Get("/avatars/me");
  EXPECT_EQ(ada.status, 200);
  // In a form a plus stands for a space, so the password becomes "new secret". The change also
  // uses up the link and ends ada's earlier sign-in, as the next checks show.
  EXPECT_EQ(anybody.Send("POST", page, Form, "password=new+secret").status, 200);
  EXPECT_EQ(anybody.Send("POST", page, Form, "password=again").status, 410);
  ada.Get("/avatars/me");
  EXPECT_EQ(ada.status, 401);
  EXPECT_EQ(anybody.Post("/users/connect", {{"Username", "ada"}, {"Password", "new secret"}})["Result"], true);
}

TEST(Accounts, SomebodyChoosesTheirLookOnAPageOfTheirOwn) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend}, bob{backend};
  ada.Register("ada");
  bob.Register("bob");
  std::filesystem::create_directories(place.folder / "outputs");
  for (const char* file : {"fox.glb", "fox.png", "ghost.glb", "template.glb", "template.png"})
    std::ofstream(place.folder / "outputs" / file) << "x";

  std::string link =
      TextOf(ada.Post("/avatars/sessions", {{"user_metadata", {{"source", "unity"}}}})["data"], "studio_url");
  std::string page = link.substr(link.find("/API"));
  // It is bob who opens ada's page, and he is not signed in as her: the key in the link decides
  // whose look is chosen. His own must stay untouched, which is checked further down.
  EXPECT_NE(bob.Send("GET", page).body.find("fox"), std::string::npos);
  EXPECT_EQ(bob.Send("GET", page).body.find("ghost"), std::string::npos);  // without a portrait
  // Tells whether the page has this look ticked, by the exact order and quotes of its markup; a
  // change there has to be followed here.
  const auto shows = [&](const std::string& who) {
    return bob.Send("GET", page).body.find("checked value='" + who + "'") != std::string::npos;
  };
  EXPECT_TRUE(shows("template")) << "as she looks until she has chosen";
  auto choose = [&](const std::string& where, const std::string& who) {
    return bob.Send("POST", where, "application/x-www-form-urlencoded", "avatar=" + who).status;
  };
  // Decoded, this is ../quelt, which would lead out of the outputs folder. An unknown look gives
  // 400, while an ordinary token in place of the link's key gives 410.
  EXPECT_EQ(choose(page, "..%2Fquelt"), 400);
  EXPECT_EQ(choose("/API/v1/avatars/studio?key=" + bob.token, "fox"), 410);
  EXPECT_EQ(choose(page, "fox"), 200);
  EXPECT_EQ(ada.Get("/avatars/me")["data"]["avatar"], "/outputs/fox.glb");
  EXPECT_TRUE(shows("fox"));
  EXPECT_EQ(bob.Get("/avatars/me")["data"]["has_avatar"], false);

  // The page around it shows no other site under this address.
  const std::string around = "/API/v1/public/ressources/nirk-shell/nirkshell.html?studio=";
  EXPECT_NE(bob.Send("GET", around + link).body.find("<iframe"), std::string::npos);
  // Another host, an address that goes on after the page's path, and no address at all.
  for (const char* other :
       {"https://elsewhere.org/API/v1/avatars/studio", "https://localhost/API/v1/avatars/studio/x", ""})
    EXPECT_EQ(bob.Send("GET", around + other).status, 400) << other;
}

TEST(Accounts, PasswordsCannotBeGuessed) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend}, guesser{backend}, neighbour{backend};
  ada.Register("ada");
  guesser.from = "10.0.0.9";
  const Json right{{"Username", "ada"}, {"Password", "secret of ada"}};
  // The capital in Ada must not start a separate count. All of these tries are still answered with
  // 400; the limit takes effect with the one after them.
  for (int i = 0; i < Guesses::Tries; ++i) {
    guesser.Post("/users/connect", {{"Username", "Ada"}, {"Password", "guess " + std::to_string(i)}});
    EXPECT_EQ(guesser.status, 400);
  }
  // Even the right password is turned away now, since a different answer would tell the guesser
  // that it was right.
  Json answer = guesser.Post("/users/connect", right);
  EXPECT_EQ(guesser.status, 429);
  EXPECT_GT(WholeOf(answer, "retryAfter"), 0);
  // A registration that is sent again asks for the password as well.
  guesser.Post("/users/register", {{"Nom", "Tester"},
                                   {"Prenom", "ada"},
                                   {"Email", "ada@example.org"},
                                   {"Username", "ada"},
                                   {"Password", "secret of ada"}});
  EXPECT_EQ(guesser.status, 429);
  // Tries from one address do not keep out somebody who comes from another.
  neighbour.from = "10.0.0.8";
  EXPECT_EQ(neighbour.Post("/users/connect", right)["Result"], true);

  std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Cellar"}, {"See", 3}, {"Password", "open"}}), "id");
  ada.from = "10.0.0.7";
  // Tells whether the space opened. Its owner is the one who asks, and her tries are counted all
  // the same.
  auto open = [&](const char* password) {
    return ada.Post("/tps/checkPassword", {{"tpId", space}, {"password", password}})["success"] == true;
  };
  EXPECT_TRUE(open("open"));
  // The password of a space is limited in the same way: it opened a moment ago, and after this
  // many wrong ones the right one no longer helps.
  for (int i = 0; i < Guesses::Tries; ++i) EXPECT_FALSE(open("shut"));
  EXPECT_FALSE(open("open"));
  EXPECT_EQ(ada.status, 429);
}

// Somebody has countless addresses, and the person herself must still get in where she did before.
TEST(Accounts, WrongPasswordsFromEverywhereKeepOnlyStrangeDevicesOut) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend};
  // The registration hands out a mark for the device, which a program can show at a later sign-in
  // to prove that the person was there before.
  const Json device = ada.Register("ada")["device"];
  int refused = 0;
  // One round more than the limit, each from another address with a single try, so no address
  // comes near a limit of its own. The one refusal must come from the count for the account as a
  // whole.
  for (int i = 0; i <= Guesses::FromEverywhere; ++i) {
    const Visitor guesser{backend, "", "2001:db8:0:" + std::to_string(i) + "::/64"};
    guesser.Post("/users/connect", {{"Username", "ada"}, {"Password", "guess"}});
    refused += guesser.status == 429;
  }
  EXPECT_EQ(refused, 1);
  // One of the addresses used above, namely that of i = 1.
  ada.from = "2001:db8:0:1::/64";
  Json right{{"Username", "ada"}, {"Password", "secret of ada"}};
  ada.Post("/users/connect", right);
  EXPECT_EQ(ada.status, 429);
  // The same request from the same address passes once the device is named, because the limit
  // holds only for devices that the account does not know.
  right["device"] = device;
  EXPECT_EQ(ada.Post("/users/connect", right)["Result"], true);
}

TEST(Accounts, ASchoolWithOneAddressCanSignIn) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend};
  ada.Register("ada");
  ada.from = "10.0.0.7";
  // A hundred names with one wrong password each. No name gathers more than one try, and the
  // address they share must not be shut for ada.
  for (int i = 0; i < 100; ++i)
    ada.Post("/users/connect", {{"Username", "pupil " + std::to_string(i)}, {"Password", "misspelled"}});
  EXPECT_EQ(ada.Post("/users/connect", {{"Username", "ada"}, {"Password", "secret of ada"}})["Result"], true);
}

TEST(Accounts, EachLetterIsKept) {
  // So many letters a person may ask for in a day; the next one is refused below.
  constexpr int InADay = 3;
  Place place;
  Backend backend(place.folder);
  std::vector<std::thread> askers;
  for (int i = 0; i < 8; ++i) {
    const std::string name = "person" + std::to_string(i);
    // Done before the thread starts, so each asker finds the account it writes for.
    Visitor{backend}.Register(name);
    // Eight threads ask at the same time. If two letters got the same file name, one would replace
    // the other and fewer than 8 * 3 = 24 would be counted.
    askers.emplace_back([&backend, name] {
      for (int letter = 0; letter < InADay; ++letter) {
        Visitor{backend}.Post("/users/recoverPassword", {{"Email", name + "@example.org"}});
      }
    });
  }
  for (std::thread& asker : askers) asker.join();
  auto letters = [&] { return std::distance(std::filesystem::directory_iterator(place.folder / "mail"), {}); };
  EXPECT_EQ(letters(), 8 * InADay);
  // Nobody's post box can be filled, from however many addresses.
  for (const char* from : {"10.0.0.1", "10.0.0.2"}) {
    Visitor stranger{backend, "", from};
    // This would be the fourth letter to person1. The count belongs to the receiver, so neither a
    // fresh address nor a capital letter gets round it.
    stranger.Post("/users/recoverPassword", {{"Email", "Person1@example.org"}});
    EXPECT_EQ(stranger.status, 429);
  }
  EXPECT_EQ(letters(), 8 * InADay);
  // Their keys have long been over.
  for (const auto& letter : std::filesystem::directory_iterator(place.folder / "mail"))
    last_write_time(letter, std::filesystem::file_time_type::clock::now() - std::chrono::days(8));
  Visitor{backend}.Register("late");
  Visitor{backend}.Post("/users/recoverPassword", {{"Email", "late@example.org"}});
  // Sending a letter also clears away the old ones: the 24 that were made eight days old are gone,
  // and only the new one is left.
  EXPECT_EQ(letters(), 1);
}

TEST(Accounts, OneAddressMakesOnlySoMany) {
  Place place;
  Backend backend(place.folder);
  Visitor one{backend, "", "10.0.0.1"}, other{backend, "", "10.0.0.2"};
  int made = 0;
  // Goes on until a registration is refused and counts those that succeeded. The upper bound ends
  // the loop if no refusal ever comes.
  do {
    one.Register("person" + std::to_string(made));
  } while (one.status == 200 && ++made < 3 * Guesses::OfAnAddress);
  EXPECT_EQ(one.status, 429);
  // The refusal may come somewhat later than this number, but not before it.
  EXPECT_GE(made, Guesses::OfAnAddress);
  other.Register("somebody");
  EXPECT_EQ(other.status, 200);
}

TEST(Accounts, AFullDiskIsNamedAndKeepsNobodyOut) {
  Place place;
  Backend backend(place.folder);
  Visitor ada{backend};
  ada.Register("ada");
  // Makes Files believe that less room is left than the upload needs.
  Files::SetRoom(10);
  Json answer = ReadJson(ada.Send("POST", "/API/v1/libraries", "multipart/form-data; boundary=ab",
                                  "--ab\r\nContent-Disposition: form-data; name=\"file\"; filename=\"a.png\"\r\n\r\n"
                                  "a small picture\r\n--ab--\r\n")
                             .body)
                    .OrDefault();
  // The room is set for Files as a whole and not for this backend, so it has to be given back
  // before the next step.
  Files::SetRoom(INT64_MAX);
  EXPECT_EQ(answer["reason"], "disk_full");
  // SQLite does not lower this limit below the present size, so 1 means that the database cannot
  // grow any further.
  backend.storage.Write([](Database& database) { database.RunAll("PRAGMA max_page_count = 1"); });
  ada.status = 0;
  // Pages that exist already may still take a few rows, so spaces are added until one is refused
  // with 507, at most 500 times.
  for (int i = 0; i < 500 && ada.status != 507; ++i) answer = ada.Post("/tps/add", {{"Titre", std::string(300, 'x')}});
  EXPECT_EQ(answer["reason"], "disk_full");
  std::string ticket;
  // Once nothing more fits into the database, tickets come in a form that begins with "signed.".
  // Until then ordinary ones may still find room, hence the loop, and each sign-in on the way must
  // succeed.
  for (int i = 0; i < 500 && !ticket.starts_with("signed."); ++i) {
    answer = ada.Post("/users/connect", {{"Username", "ada"}, {"Password", "secret of ada"}});
    ASSERT_EQ(answer["Result"], true);
    ada.token = TextOf(answer, "token");
    ticket = TextOf(ada.Post("/photon/ticket", Json::object()), "ticket");
  }
  EXPECT_EQ(backend.HolderOfTicket(ticket).name, "ada");
  EXPECT_EQ(ada.Post("/users/refreshTokenLogin", {{"refreshToken", answer["refreshToken"]}})["Username"], "ada");
  // Nobody signs one of his own, or makes one key of another.
  const std::string person = "." + std::to_string(ada.id) + ".";
  // The ticket names its holder between two dots. With 77 in that place the signature no longer
  // fits, and the ticket is worth nothing.
  std::string other = ticket;
  other.replace(other.find(person), person.size(), ".77.");
  EXPECT_EQ(backend.HolderOfTicket(other).id, 0);
  EXPECT_EQ(backend.HolderOfTicket(ada.token).id, 0);
  // Has the shape of a signed ticket and ada's id, but nothing after the last dot.
  EXPECT_EQ(backend.HolderOfTicket("signed.3" + person + "9999999999.").id, 0);
  // The limit is raised first, as the update may need room. A changed password must make void even
  // a signed ticket that was given out before.
  backend.storage.Write([](Database& database) {
    database.RunAll("PRAGMA max_page_count = 100000; UPDATE people SET password = 'another'");
  });
  EXPECT_EQ(backend.HolderOfTicket(ticket).id, 0);
}
