/*
 * Drives the service through its request paths as two people: ada, who makes a space and scenes in
 * it, and bob, who starts out with no rights to them. The fixture builds one space with one
 * approved scene, and the tests then change rights, passwords, visibility or content as one person
 * and look at what the other is answered. Refusals are told apart by "reason" in the answer or by
 * the status that the last request leaves on the visitor, so a status has to be read before that
 * visitor asks again. Where a request can't bring about or show a state, the tests go to the
 * storage themselves, to set an approval or to count rows.
 */
#include <gmock/gmock.h>

#include <ctime>

#include "base/data/Files.h"
#include "service/spaces/ElementNames.h"
#include "service/spaces/Offers.h"
#include "tests/service/Visitor.h"

namespace {

// SetUp uses ada without calling the base's SetUp, so both visitors must be usable as soon as the
// fixture is constructed. Tests may point space or scene at something else; the helpers below use
// whatever these hold at the time of the call.
struct Scenes : AdaAndBob {
  std::string space, scene;

  // The space has to come first, because AddScene sends its number along.
  void SetUp() override {
    // See decides who finds a space: with 1 bob has it in his list, with 0 he doesn't, and 3 goes
    // with a password. The tags are sent as a list and come back joined, as "ships,sea".
    space = TextOf(ada.Post("/tps/add", {{"Type", "VR"}, {"Titre", "Harbour"}, {"Tags", {"ships", "sea"}}, {"See", 1}}),
                   "id");
    scene = AddScene("Quay");
  }
  // Makes a scene that others can see at once. A scene added by request alone is a draft and stays
  // out of bob's lists, so the approval is written straight into the table, past the asking and
  // deciding that a test further down goes through.
  std::string AddScene(const std::string& title, const char* approval = "approved") {
    std::string id =
        TextOf(ada.Post("/scenes/add",
                        {{"idTp", space}, {"Titre", title}, {"Environnement", "1"}, {"environnementUnity", ""}}),
               "id");
    backend.storage.Write(
        [&](Database& database) { database.Run("UPDATE scenes SET approval = ? WHERE id = ?", approval, id); });
    return id;
  }
  // The properties are a string that itself holds JSON, with an escaped letter and an escaped
  // quote in it. A scene that decoded and wrote them anew could give back other characters, which
  // the comparison in the paging test would notice.
  Json Element(const std::string& number, const std::string& name) {
    return {{"Id", "0"},
            {"Titre", name},
            {"Added", "1"},
            {"properties", "{\"a\":\"\\u00e9\\\"\"}"},
            {"randomNumber", number}};
  }
  // Takes the record by value, so that adding the scene's number leaves the caller's record as it
  // was. A "before" in the record says what the sender had read, which lets the service tell
  // changed fields from untouched ones.
  Json Save(const Visitor& who, Json record) {
    record["Id"] = scene;
    return who.Post("/scenes/saveObjects", record);
  }
  // The default limit is large enough to bring the small scenes of these tests on one page; the
  // paging test passes its own.
  Json Details(const Visitor& who, int page = 1, int limit = 99999) {
    return who.Post("/scenes/detailsScene/" + scene, {{"Id", scene}, {"limit", limit}, {"page", page}});
  }
};

}  // namespace

// Else whoever works in somebody else's space would need its code each time.
TEST_F(Scenes, AreFoundByThoseWhoMakeThemToo) {
  // Counts the spaces of one person as another person sees them, so bob's own list and ada's view
  // of it can differ.
  const auto spaces = [](const Visitor& who, const Visitor& whose) {
    return who.Get("/tps/getAll/" + std::to_string(whose.id))["data"].size();
  };
  // The same request gives and takes: canEditScene false withdraws what true had granted.
  const auto let = [&](bool edit) {
    ada.Post("/ScenePermissions/grant", {{"sceneId", ToNumber(scene)}, {"userId", bob.id}, {"canEditScene", edit}});
  };
  EXPECT_EQ(spaces(bob, bob), 0u);
  // The query is a piece of "Harbour" in small letters, so a match needs neither the whole title
  // nor its capitals.
  const auto foundBy = [](const Visitor& who) {
    return who.Post("/tps/list", {{"page", 1}, {"limit", 9}, {"query", "harb"}})["data"];
  };
  const auto found = [&] { return foundBy(bob); };
  // Both the space and its scene are hidden first. Whatever bob finds after this can come from his
  // right to edit alone, not from a public listing.
  ada.Post("/tps/edit", {{"Id", space}, {"See", 0}});
  ada.Post("/scenes/edit", {{"Id", scene}, {"Visibility", "unlisted"}});
  EXPECT_EQ(found().size(), 0u);
  ASSERT_EQ(foundBy(ada).size(), 1u) << "it is her own";
  EXPECT_EQ(foundBy(ada)[0]["ApprovedScenes"], 1);
  let(true);
  EXPECT_EQ(spaces(bob, bob), 1u);
  EXPECT_EQ(spaces(ada, bob), 0u) << "that is between those two";
  ASSERT_EQ(found().size(), 1u);
  EXPECT_EQ(found()[0]["ApprovedScenes"], 1) << "home leaves out spaces without scenes";
  let(false);
  EXPECT_EQ(spaces(bob, bob), 0u);
  EXPECT_EQ(found().size(), 0u);
}

// Knowing the password counts for the one that is set now. Bob's early try with "rudder" fails
// while "anchor" is set, and it doesn't let him in later when "rudder" becomes the password: he
// has to give it again.
TEST_F(Scenes, OfAProtectedSpaceAreListedForWhoKnowsItsPassword) {
  auto protect = [&](const char* password) {
    ada.Post("/tps/edit", {{"Id", space}, {"Titre", "Harbour"}, {"See", 3}, {"Password", password}});
  };
  auto seen = [&](const Visitor& who) { return who.Post("/scenes/getAll", {{"Id", space}})["data"].size(); };
  auto tryWith = [&](const char* password) {
    bob.Post("/tps/checkPassword", {{"tpId", space}, {"password", password}});
  };
  protect("anchor");
  EXPECT_EQ(seen(ada), 1u);
  tryWith("rudder");
  EXPECT_EQ(seen(bob), 0u);
  tryWith("anchor");
  EXPECT_EQ(seen(bob), 1u);
  protect("rudder");
  EXPECT_EQ(seen(bob), 0u);
  // Nor does its number lead in.
  EXPECT_EQ(Details(bob)["reason"], "scene_password_required");
  // The scene has no password of its own here, so unlocking it asks for that of its space. The old
  // "anchor" changes nothing, the present "rudder" opens it, and the change to "keel" shuts it
  // again.
  bob.Post("/scenes/unlock", {{"Id", scene}, {"password", "anchor"}});
  EXPECT_EQ(Details(bob)["reason"], "scene_password_required");
  bob.Post("/scenes/unlock", {{"Id", scene}, {"password", "rudder"}});
  EXPECT_EQ(Details(bob)["success"], true);
  protect("keel");
  EXPECT_EQ(Details(bob)["reason"], "scene_password_required");
}

// Whoever knew the password stays inside until there is another one.
TEST_F(Scenes, OfAProtectedSpaceStayOpenWhileItKeepsItsPassword) {
  ada.Post("/tps/edit", {{"Id", space}, {"See", 3}, {"Password", "anchor"}});
  bob.Post("/tps/checkPassword", {{"tpId", space}, {"password", "anchor"}});
  // Four edits that leave the password as it is: one that doesn't mention it, one with null, one
  // with an empty text and one that sends the same word again. If any of them counted as a new
  // password, bob would lose the list he has already opened.
  for (const Json& change : {Json{{"Titre", "Port"}}, Json{{"See", 3}, {"Password", nullptr}},
                             Json{{"See", 3}, {"Password", ""}}, Json{{"See", 3}, {"Password", "anchor"}}}) {
    Json sent = change;
    sent["Id"] = space;
    EXPECT_EQ(ada.Post("/tps/edit", sent)["Success"], true) << change;
    EXPECT_EQ(bob.Post("/scenes/getAll", {{"Id", space}})["data"].size(), 1u) << change;
  }
  // Shows that the null and the empty text weren't stored in its place either.
  EXPECT_EQ(bob.Post("/tps/checkPassword", {{"tpId", space}, {"password", "anchor"}})["success"], true);
}

// Numbers that followed one another would let anybody walk from one scene to the next. So they lie
// apart, and whoever asks for many that don't exist is made to wait.
TEST_F(Scenes, AreNotFoundByCounting) {
  const std::string next = AddScene("Cellar");
  // The distance is taken without its sign, as the later scene may have the smaller number.
  EXPECT_GT(std::abs(ToNumber(next) - ToNumber(scene)), 1);
  EXPECT_EQ(ada.Post("/scenes/getAll", {{"Id", space}})["data"][1]["Titre"], "Cellar");  // but keep their order
  int64_t tries = 0;
  // The status is set to 404 to get into the loop, which then runs until the answer is something
  // else. A scene hit by chance would end it too, and the check for 429 would fail; 1000 tries
  // bound it if nobody is ever stopped.
  for (bob.status = 404; bob.status == 404 && tries < 1000; ++tries)
    bob.Post("/scenes/details_mini", {{"Id", ToNumber(scene) + tries + 1}});
  EXPECT_EQ(bob.status, 429);
  EXPECT_LT(tries, 400);
  for (int i = 0; i < 100; ++i) backend.guesses.Missed(bob.id);  // a slow machine gives him time
  // This scene exists and bob may normally see it, yet he gets the same 429 as for a number that
  // leads nowhere.
  Details(bob);
  EXPECT_EQ(bob.status, 429);  // a hit would tell him
  // Misses are counted for each person, so bob's don't slow ada down.
  Details(ada);
  EXPECT_EQ(ada.status, 200);
}

// Somebody names many documents in a room that don't exist, and the devices of all the others ask for them.
TEST_F(Scenes, WhatOthersNameKeepsNobodyOut) {
  // Each turn asks for two things that aren't there, which makes four times Guesses::Misses in
  // all. If they counted like missed scene numbers, bob would be refused well before the end, and
  // the last answer would be 429 instead of 404.
  for (int i = 0; i < 2 * Guesses::Misses; ++i) {
    bob.Get("/Library/get/dialogues/d_nothing" + std::to_string(i));
    bob.Post("/documents/get", {{"Id", i + 1}});
  }
  EXPECT_EQ(bob.status, 404);
  Details(bob);
  EXPECT_EQ(bob.status, 200);
}

// What came with the program is named in the language of whoever comes in, until somebody calls it otherwise.
TEST_F(Scenes, ReadyMadeThingsSpeakTheVisitorsLanguage) {
  bob.language = "fr";
  const auto name = [&](const Visitor& who) { return TextOf(Details(who)["data"]["Documents"][0], "Titre"); };
  // The element carries its name and its file in both languages, so one stored record reads
  // "Shade" with shade.pdf for ada and "Ombre" with ombre.pdf for bob.
  Json shade = Element("7", "Shade");
  ElementNames::Keep(shade, {{"en", "Shade"}, {"fr", "Ombre"}});
  shade["Fichier"] = "shade.pdf";
  ElementNames::KeepFiles(shade, {{"en", "shade.pdf"}, {"fr", "ombre.pdf"}});
  Save(ada, {{"Documents", {shade}}});
  EXPECT_EQ(name(ada), "Shade");
  EXPECT_EQ(name(bob), "Ombre");
  EXPECT_EQ(TextOf(Details(ada)["data"]["Documents"][0], "Fichier"), "shade.pdf");
  EXPECT_EQ(TextOf(Details(bob)["data"]["Documents"][0], "Fichier"), "ombre.pdf");

  ada.language = "fr";  // she moves what she reads as "Ombre"
  // What she read goes along as "before" and has the same title as what she sends, so only the
  // position counts as changed. Without it "Ombre" would look like a name she had given, and the
  // English one would be lost.
  const Json read = Element("7", "Ombre");
  Json moved = read;
  moved["PositionX"] = "3";
  Save(ada, {{"Documents", {moved}}, {"before", {{"Documents", {read}}}}});
  ada.language = "en";
  EXPECT_EQ(name(ada), "Shade");
  EXPECT_EQ(name(bob), "Ombre");

  // Here the title differs from the one in "before", so it is a real renaming, and it replaces the
  // names in all languages: bob reads "Parasol" though he asks in French.
  Save(ada, {{"Documents", {Element("7", "Parasol")}}, {"before", {{"Documents", {Element("7", "Shade")}}}}});
  EXPECT_EQ(name(bob), "Parasol");
}

// Two devices that brought the same thing back at once have it twice.
TEST_F(Scenes, AThingThatComesTwiceIsKeptOnce) {
  // Both have the number 7, by which a document is known. The second save brings that number twice
  // in one list; it has to succeed and leave one document, not two and not an error.
  const Json shade = Element("7", "Shade"), parasol = Element("7", "Parasol");
  Save(ada, {{"Documents", {shade}}});
  Save(ada, {{"Documents", {parasol, parasol}}, {"before", {{"Documents", {shade}}}}});
  EXPECT_EQ(ada.status, 200);
  const Json kept = Details(ada)["data"]["Documents"];
  ASSERT_EQ(kept.size(), 1u);
  EXPECT_EQ(TextOf(kept[0], "Titre"), "Parasol");
}

// A single text has a largest size, refused as "too_long", and so has a scene as a whole, refused
// with 413. Otherwise one person could store what no device of the others can fetch.
TEST_F(Scenes, HaveTextsAndContentThatOthersCanLoad) {
  const std::string huge(1 << 20, 'x');
  // One field at a time is too long while the rest fit, so each field is shown to have a limit of
  // its own.
  for (const char* field : {"Titre", "Description", "Categorie"}) {
    Json record{{"Titre", "Harbour"}, {"See", 1}};
    record[field] = huge;
    EXPECT_EQ(bob.Post("/tps/add", record)["reason"], "too_long") << field;
  }
  EXPECT_EQ(ada.Post("/scenes/edit", {{"Id", scene}, {"Titre", "Quay"}, {"Description", huge}})["reason"], "too_long");
  for (int i = 0; i < 40 && ada.status != 413; ++i)
    Save(ada, {{"Textes", {{{"randomNumber", std::to_string(i)}, {"Text", huge}}}}});
  EXPECT_EQ(ada.status, 413);
  // A save that is refused leaves the scene as it was, and it can still be loaded.
  EXPECT_EQ(Details(ada)["success"], true);
}

// Ada sees all three scenes in her space, bob the listed one. He can still open the unlisted scene
// by its number, but of the private one he hears "not_found" and not "forbidden", which would tell
// him that it exists.
TEST_F(Scenes, AreListedForTheirOwnerAndAsTheirVisibilitySays) {
  EXPECT_EQ(ada.Get("/tps/getAll/" + std::to_string(ada.id))["data"][0]["Tags"], "ships,sea");
  std::string unlisted = AddScene("Warehouse"), hidden = AddScene("Cellar");
  ada.Post("/scenes/edit", {{"Id", unlisted}, {"Titre", "Warehouse"}, {"Visibility", "unlisted"}});
  ada.Post("/scenes/edit", {{"Id", hidden}, {"Titre", "Cellar"}, {"Visibility", "private"}});
  EXPECT_EQ(ada.Post("/scenes/getAll", {{"Id", space}})["data"].size(), 3u);
  EXPECT_EQ(bob.Post("/scenes/getAll", {{"Id", space}})["data"].size(), 1u);
  EXPECT_EQ(bob.Post("/scenes/details_mini", {{"Id", unlisted}})["data"]["TitreTp"], "Harbour");
  EXPECT_EQ(bob.Post("/scenes/details_mini", {{"Id", hidden}})["reason"], "not_found");

  // These are things that bob can see, so here the answer is 403: he knows of them but may not
  // change them.
  struct {
    const char* path;
    Json record;
  } others[] = {{"/scenes/delete", {{"Id", scene}}},
                {"/scenes/edit", {{"Id", scene}, {"Titre", "Mine"}}},
                {"/scenes/add", {{"idTp", space}, {"Titre", "Mine"}}},
                {"/tps/edit", {{"Id", space}, {"Titre", "Mine"}}},
                {"/tps/delete", {{"Id", space}}}};
  for (auto& [path, record] : others) {
    bob.Post(path, record);
    EXPECT_EQ(bob.status, 403) << path;
  }
  EXPECT_EQ(ada.Post("/tps/delete", {{"Id", space}})["success"], true);
  // The scene wasn't deleted itself; it goes with its space, for its owner too.
  ada.Post("/scenes/details_mini", {{"Id", scene}});
  EXPECT_EQ(ada.status, 404);
}

// Follows one scene from draft through request, acceptance and withdrawal to a second request. The
// steps build on each other: each checks both what ada is told and what bob can see, so their
// order matters.
TEST_F(Scenes, AreForEverybodyOnceTheyAreApproved) {
  // This visitor never registers, which shows that the letter's link decides by its own key and
  // needs no account.
  Visitor chief{backend}, anybody{backend};
  chief.Register("chief");
  backend.storage.Write([](Database& database) {
    // The first equals sign assigns and the second compares: admin becomes 1 for chief and 0 for
    // the others. The language is chosen in the same way, so a letter in French can be meant for
    // chief alone.
    database.Run("UPDATE people SET admin = username = 'chief', language = iif(username = 'chief', 'fr', 'en')");
  });
  // Made without AddScene, which would approve it at once. The title contains markup for the page
  // that is checked below, and "listed" alone doesn't yet show the scene to bob.
  const std::string fresh =
      TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "<b>Lighthouse"}, {"Visibility", "listed"}}), "id");
  auto state = [&] { return ada.Post("/scenes/approvalStatus", {{"Id", fresh}})["data"]; };
  auto seenByBob = [&] { return bob.Post("/scenes/getAll", {{"Id", space}})["data"].size(); };
  EXPECT_EQ(state()["Status"], "draft");
  EXPECT_EQ(seenByBob(), 1u);

  // Spaces around a message are cut off before it is checked, so one of two spaces counts as
  // empty, and " It shines " is kept as "It shines".
  EXPECT_EQ(ada.Post("/scenes/requestApproval", {{"Id", fresh}, {"Message", "  "}})["reason"], "message_required");
  EXPECT_EQ(bob.Post("/scenes/requestApproval", {{"Id", fresh}, {"Message", "Mine"}})["reason"], "forbidden");
  Json sent = ada.Post("/scenes/requestApproval", {{"Id", fresh}, {"Message", " It shines "}})["data"];
  EXPECT_EQ(sent["Status"], "sent");
  EXPECT_EQ(sent["Message"], "It shines");
  EXPECT_EQ(sent["History"][0]["Status"], "pending");
  // A scene has at most one request waiting; the next is possible once that one is decided.
  EXPECT_EQ(ada.Post("/scenes/requestApproval", {{"Id", fresh}, {"Message", "Again"}})["reason"], "already_pending");

  // Nobody else hears that it waits.
  EXPECT_EQ(ada.Get("/scenes/approvals")["data"].size(), 0u);
  const Json waiting = chief.Get("/scenes/approvals")["data"];
  ASSERT_EQ(waiting.size(), 1u);
  EXPECT_EQ(waiting[0]["Titre"], "<b>Lighthouse");
  ada.Post("/scenes/approvals/decide", {{"Id", waiting[0]["Id"]}, {"Accepted", true}});
  EXPECT_EQ(ada.status, 403);
  EXPECT_EQ(state()["Status"], "sent");

  // The administrator's letter is in her language, and leads to a page that decides.
  std::vector<std::filesystem::path> letters;
  // The letters are read from the folder they are written to. Exactly one is expected, as there is
  // one administrator.
  for (const auto& letter : std::filesystem::directory_iterator(place.folder / "mail")) letters.push_back(letter);
  ASSERT_EQ(letters.size(), 1u);
  const std::string letter = Files::Read(letters[0]).value_or("");
  EXPECT_NE(letter.find("To: chief@example.org"), std::string::npos);
  // Cuts the link out from its path to the end of the line, without the host in front, so that it
  // can be sent to the service under test.
  const size_t link = letter.find("/API/v1/scenes/approval?");
  const std::string page = letter.substr(link, letter.find('\n', link) - link);
  EXPECT_NE(page.find("language=fr"), std::string::npos);
  // The title is somebody else's text and stands in a page, so its angle brackets have to arrive
  // as character references and not as a tag.
  EXPECT_NE(anybody.Send("GET", page).body.find("&#60;b&#62;Lighthouse"), std::string::npos);
  // Answers as the form on that page would. The reason goes along with every answer; after the
  // withdrawal it turns up as ApprovalReason.
  auto decide = [&](const std::string& where, const char* answer) {
    return anybody.Send("POST", where, "application/x-www-form-urlencoded", std::string("reason=No&answer=") + answer)
        .status;
  };
  // A single character more at the end of the link is enough for it to be refused.
  EXPECT_EQ(decide(page + "0", "accepted"), 410);
  std::string other = page;  // a key decides about its own request alone
  // Puts a 1 in front of the request's number, right after the four characters of "&id=": 5 would
  // become 15. The key is unchanged, and so no longer fits.
  other.insert(other.find("&id=") + 4, "1");
  EXPECT_EQ(anybody.Send("GET", other).status, 410);
  // What the link may do depends on where the request stands. While it waits it can't be revoked;
  // once accepted it can't be rejected any more, but the same link can still revoke it.
  EXPECT_EQ(decide(page, "revoked"), 410);
  EXPECT_EQ(decide(page, "accepted"), 200);
  EXPECT_EQ(decide(page, "rejected"), 410);
  EXPECT_EQ(state()["Approved"], 1);
  EXPECT_EQ(chief.Get("/scenes/approvals")["data"].size(), 0u);
  EXPECT_EQ(seenByBob(), 2u);
  // Two, as the scene from SetUp is approved as well.
  EXPECT_EQ(bob.Post("/tps/list", {{"page", 1}, {"limit", 24}})["data"][0]["ApprovedScenes"], 2);
  EXPECT_EQ(decide(page, "revoked"), 200);
  EXPECT_EQ(seenByBob(), 1u);
  Json revoked = ada.Post("/scenes/getAll", {{"Id", space}})["data"][1];
  EXPECT_EQ(revoked["ApprovalStatus"], "revoked");
  EXPECT_EQ(revoked["ApprovalReason"], "No");
  // After a withdrawal she may ask again, and the first request stays in the history beside the
  // new one.
  EXPECT_EQ(ada.Post("/scenes/requestApproval", {{"Id", fresh}, {"Message", "Better now"}})["data"]["History"].size(),
            2u);

  // She can also decide in the program.
  const Json next = chief.Get("/scenes/approvals")["data"][0];
  EXPECT_EQ(next["Message"], "Better now");
  // The decision answers with what is still waiting, here nothing, so the list needn't be asked
  // for again.
  const Json no{{"Id", next["Id"]}, {"Accepted", false}, {"Reason", " Too dark "}};
  EXPECT_EQ(chief.Post("/scenes/approvals/decide", no)["data"].size(), 0u);
  EXPECT_EQ(state()["Reason"], "Too dark");
}

// An element is recognised by its randomNumber within the scene. Saving a known number changes
// that element and keeps its Id and place; a new number adds one.
TEST_F(Scenes, KeepTheirElementsByNumberAndGiveThemBackInPages) {
  Json first = Save(ada, {{"Documents", {Element("11", "Crate"), Element("12", "Barrel")}},
                          {"Textes", {{{"Id", nullptr}, {"Text", "Welcome"}, {"randomNumber", "13"}}}}});
  EXPECT_EQ(first["data"]["Documents"][1]["randomNumber"], "12");
  std::string id = TextOf(first["data"]["Textes"][0], "Id");
  EXPECT_GT(ToNumber(id), 0);

  // Documents come with "0" each time; they are known by their number.
  Json changed = Save(ada, {{"Documents", {Element("11", "Open crate")}}});
  EXPECT_EQ(changed["data"]["Documents"][0]["Id"], first["data"]["Documents"][0]["Id"]);
  Json details = Details(ada)["data"];
  ASSERT_EQ(details["Documents"].size(), 2u);
  EXPECT_EQ(details["Documents"][0]["Titre"], "Open crate");
  EXPECT_EQ(details["Documents"][0]["properties"], "{\"a\":\"\\u00e9\\\"\"}");
  EXPECT_EQ(details["Textes"][0]["Id"], id);
  EXPECT_EQ(details["pagination"]["hasNext"], false);

  // A page is counted over all the lists together, one after the other. With a limit of 2 the
  // first page holds the documents 11 and 12 and the second the text 13. The counts beside them
  // are those of the whole scene, so Documents is 2 on both pages.
  std::string seen;
  for (int page = 1; page <= 2; ++page) {
    Json part = Details(bob, page, 2)["data"];
    for (const char* list : {"Documents", "Textes"}) {
      for (const Json& element : part[list]) seen += TextOf(element, "randomNumber") + " ";
    }
    EXPECT_EQ(part["pagination"]["hasNext"], page == 1);
    EXPECT_EQ(part["pagination"]["counts"]["Documents"], 2);
  }
  EXPECT_EQ(seen, "11 12 13 ");

  // The empty number matches nothing and does no harm: of the three elements only 11 goes, and 2
  // are left.
  Json gone{{"Documents", {{{"randomNumber", "11"}}, {{"randomNumber", ""}}}}};
  EXPECT_EQ(bob.Post("/scenes/deleteObjects/" + scene, gone)["reason"], "forbidden");
  EXPECT_EQ(ada.Post("/scenes/deleteObjects/" + scene, gone)["success"], true);
  EXPECT_EQ(Details(ada)["data"]["pagination"]["total"], 2);
}

// The 7 is no record at all. The good crate in front of it mustn't be kept either, or the sender
// would have half of a save that was reported as refused.
TEST_F(Scenes, RefuseStrangersAndUnreadableRecordsWhole) {
  EXPECT_EQ(Save(bob, {{"Documents", {Element("11", "Crate")}}})["reason"], "forbidden");
  EXPECT_EQ(Save(ada, {{"Documents", {Element("11", "Crate"), 7}}})["reason"], "unreadable");
  EXPECT_EQ(Details(ada)["data"]["pagination"]["total"], 0);
}

TEST_F(Scenes, KeepTheirSurroundingsUntilAnEmptyRecordTakesThemAway) {
  Json world{{"identifier", "Studio"}, {"positionX", "1.5"}}, none{{"identifier", nullptr}, {"positionX", nullptr}};
  // The steps run on the same scene, each on what the one before left. Null in place of the record
  // changes nothing, so the studio stays; a record whose fields are all null removes it, and an
  // empty object is read back.
  struct {
    Json sent, expected;
  } steps[] = {{world, world}, {nullptr, world}, {none, Json::object()}};
  for (auto& [sent, expected] : steps) {
    Save(ada, {{"environnementUnity", sent}});
    EXPECT_EQ(Details(ada)["data"]["environnementUnity"], expected) << sent;
  }
}

// A scene's own password holds for everybody but its owner, on every way in that is tried here: by
// its number, in short form or by its code. It stays in the list, marked as Secured.
TEST_F(Scenes, AskForTheirPasswordOnceAndSlowGuessersDown) {
  Json edit{{"Id", scene}, {"Titre", "Quay"}, {"Visibility", "listed"}, {"Password", "short"}};
  EXPECT_EQ(ada.Post("/scenes/edit", edit)["reason"], "password_too_short");
  edit["Password"] = "anchors aweigh";
  EXPECT_EQ(ada.Post("/scenes/edit", edit)["Protected"], true);
  EXPECT_EQ(Details(ada)["success"], true);
  EXPECT_EQ(Details(bob)["reason"], "scene_password_required");
  EXPECT_EQ(bob.status, 403);
  EXPECT_EQ(bob.Post("/scenes/getAll", {{"Id", space}})["data"][0]["Secured"], true);
  // Neither a link nor a code spares it.
  EXPECT_EQ(bob.Post("/scenes/details_mini", {{"Id", scene}})["reason"], "scene_password_required");
  Json code = ada.Post("/Scenes/shareLink", {{"Id", scene}})["data"]["code"];
  EXPECT_EQ(bob.Post("/Scenes/byCode", {{"Code", code}})["reason"], "scene_password_required");

  // The beginning of the password isn't enough.
  EXPECT_EQ(bob.Post("/scenes/unlock", {{"Id", ToNumber(scene)}, {"password", "anchors"}})["reason"],
            "scene_password_invalid");
  EXPECT_EQ(bob.Post("/scenes/unlock", {{"Id", ToNumber(scene)}, {"password", "anchors aweigh"}})["success"], true);
  EXPECT_EQ(Details(bob)["success"], true);

  // Five wrong guesses in a row, then the right password: it is refused as well, because the wait
  // is checked before the password. Otherwise a guesser could go on and notice when he hits.
  edit["Password"] = "another password";
  ada.Post("/scenes/edit", edit);
  for (int i = 0; i < 5; ++i) bob.Post("/scenes/unlock", {{"Id", scene}, {"password", "guess"}});
  Json slowed = bob.Post("/scenes/unlock", {{"Id", scene}, {"password", "another password"}});
  EXPECT_EQ(bob.status, 429);
  EXPECT_GT(slowed["retryAfter"], 0);

  // Null takes the password off a scene, whereas for a space it means that nothing was sent about
  // it. Bob gets in at once, even though his guesses had been slowed down.
  edit["Password"] = nullptr;
  EXPECT_EQ(ada.Post("/scenes/edit", edit)["Protected"], false);
  EXPECT_EQ(Details(bob)["success"], true);
}

// A right to edit lets bob save elements, but he can neither give it to himself, change the
// visibility, nor see who else has it. Revoking it holds from his next request on.
TEST_F(Scenes, AreOpenToThoseWhomTheirOwnerLetsIn) {
  Json rights = bob.Get("/ScenePermissions/check/" + scene)["data"];
  EXPECT_EQ(rights["can_edit_scene"], false);
  Json grant{{"sceneId", ToNumber(scene)}, {"userId", bob.id}, {"canEditScene", true}, {"canEditScenarios", true}};
  EXPECT_EQ(bob.Post("/ScenePermissions/grant", grant)["reason"], "forbidden");
  EXPECT_EQ(ada.Post("/ScenePermissions/grant", grant)["success"], true);
  EXPECT_EQ(bob.Get("/ScenePermissions/check/" + scene)["data"]["can_edit_scene"], true);
  EXPECT_EQ(Save(bob, {{"Documents", {Element("11", "Crate")}}})["success"], true);
  // But not to decide who sees it.
  bob.Post("/scenes/edit", {{"Id", scene}, {"Titre", "Quay"}, {"Visibility", "private"}});
  EXPECT_EQ(bob.status, 403);
  // Their owner sees who may, and takes it back.
  EXPECT_EQ(ada.Get("/ScenePermissions/access/" + scene)["data"]["editors"],
            Json::array({{{"id", bob.id}, {"name", "bob"}}}));
  EXPECT_EQ(bob.Get("/ScenePermissions/access/" + scene)["reason"], "forbidden");
  ada.Post("/ScenePermissions/revoke", {{"sceneId", ToNumber(scene)}, {"userId", bob.id}});
  EXPECT_EQ(Save(bob, {{"Documents", {Element("11", "Crate")}}})["reason"], "forbidden");
}

// Whoever could ask freely would learn which addresses have an account. Ada has made a space and
// gets an answer; bob, who has none, is refused the same question.
TEST_F(Scenes, TheirMakersFindPeopleByTheirAddresses) {
  const Json asked{{"emails", {"bob@example.org", "nobody@example.org", "BOB@example.org"}}};
  const Json known = ada.Post("/Users/resolve", asked)["data"];
  ASSERT_EQ(known.size(), 2u) << known;
  EXPECT_EQ(TextOf(known[0], "id"), std::to_string(bob.id));
  EXPECT_EQ(bob.Post("/Users/resolve", asked)["reason"], "forbidden");
}

TEST_F(Scenes, KeepTheAnimationsOfTheirElementsAsLongAsThese) {
  Json steps{{{"animationName", "Open"}, {"steps", {1, 2}}}};
  Save(ada, {{"Documents", {Element("11", "Crate")}}});
  // Builds a record in the form in which it is both sent and answered, so the checks can compare
  // whole records.
  auto record = [&](const std::string& id, const Json& animations) {
    return Json{{"SceneId", scene}, {"objectid", id}, {"objecttype", "DOC"}, {"animations", animations}};
  };
  EXPECT_EQ(ada.Post("/animations/save", {record("11", steps), record("12", steps)})["success"], true);
  // This path takes a single record and not a list. It replaces the steps of 12 with none, and the
  // record remains: get2 still returns it beside that of 11.
  EXPECT_EQ(ada.Post("/animations/saveAnimationObject", record("12", Json::array())), record("12", Json::array()));
  EXPECT_EQ(bob.Post("/animations/get2", {{"SceneId", scene}}),
            Json({record("11", steps), record("12", Json::array())}));
  ada.Post("/scenes/deleteObjects/" + scene, {{"Documents", {{{"randomNumber", "11"}}}}});
  // The animation went with its element, and asking for it gives an empty list, not an error.
  EXPECT_EQ(bob.Post("/animations/get", record("11", nullptr)), record("11", Json::array()));
}

// Unlike saveObjects, this path takes what is sent for the whole scene. Only barrel 12 is sent, so
// crate 11 and text 13 go, although no Textes are mentioned. The map stays, as its Added is "0",
// which makes two documents.
TEST_F(Scenes, SavedWholeLoseWhatIsNotSent) {
  Json stored = Element("21", "Map");  // belongs to the scene without standing in it
  stored["Added"] = "0";
  Save(ada, {{"Documents", {Element("11", "Crate"), Element("12", "Barrel"), stored}},
             {"Textes", {{{"randomNumber", "13"}}}}});
  for (const char* id : {"11", "12"})
    ada.Post("/animations/saveAnimationObject", {{"SceneId", scene}, {"objectid", id}});
  Json whole = ada.Post("/scenes/save", {{"Id", scene}, {"Documents", {Element("12", "Empty barrel")}}});
  EXPECT_EQ(whole["data"]["Documents"].size(), 1u);
  Json left = Details(ada)["data"];
  ASSERT_EQ(left["Documents"].size(), 2u);
  EXPECT_EQ(left["Documents"][0]["Titre"], "Empty barrel");
  EXPECT_EQ(left["Documents"][1]["Titre"], "Map");
  EXPECT_TRUE(left["Textes"].empty());
  // The animation of 11 went with the crate; that of 12 is left.
  EXPECT_EQ(ada.Post("/animations/get2", {{"SceneId", scene}}).size(), 1u);
}

// A code opens an unlisted scene, but not a private one, even if it is the right code.
TEST_F(Scenes, AreFoundByTheirCodeWhereNoListShowsThem) {
  std::string hidden = AddScene("Cellar");
  ada.Post("/scenes/edit", {{"Id", scene}, {"Titre", "Quay"}, {"Visibility", "unlisted"}});
  ada.Post("/scenes/edit", {{"Id", hidden}, {"Titre", "Cellar"}, {"Visibility", "private"}});
  Json shared = ada.Post("/Scenes/shareLink", {{"Id", scene}})["data"];
  EXPECT_EQ(shared["url"], "quelt://openscene/LearningMode/" + scene);
  std::string code = TextOf(shared, "code");
  EXPECT_EQ(code.size(), 8u);
  // The letters I, L and O and the digits 0 and 1 are left out, as they are easily mistaken for
  // each other when a code is read aloud or copied by hand.
  EXPECT_EQ(code.find_first_not_of("ABCDEFGHJKMNPQRSTUVWXYZ23456789"), std::string::npos) << code;
  // Asking again gives the same code, so one that was passed on earlier goes on working.
  EXPECT_EQ(ada.Post("/Scenes/shareLink", {{"Id", scene}})["data"], shared);
  EXPECT_EQ(bob.Post("/Scenes/byCode", {{"Code", code}})["data"]["Id"], scene);

  EXPECT_EQ(bob.Post("/Scenes/shareLink", {{"Id", hidden}})["reason"], "not_found");
  Json secret = ada.Post("/Scenes/shareLink", {{"Id", hidden}})["data"];
  // The true code of the private scene, an invented one and an empty one are answered alike, so
  // nobody can tell that the first belongs to something.
  for (const Json& wrong : {secret["code"], Json("ABCDEFGH"), Json("")}) {
    EXPECT_EQ(bob.Post("/Scenes/byCode", {{"Code", wrong}})["reason"], "not_found") << wrong;
  }
  for (int i = 0; i < Guesses::Tries; ++i) bob.Post("/Scenes/byCode", {{"Code", "ABCDEFG" + std::to_string(i)}});
  // This code worked a moment ago. After too many wrong ones it is refused too, so guessing on
  // brings nothing.
  bob.Post("/Scenes/byCode", {{"Code", code}});
  EXPECT_EQ(bob.status, 429);
}

// What a scene is made of is gathered from four places: the file of a document, a description that
// names a ready-made piece, the OBJFile of an element of the surroundings, and the identifier of
// the surroundings themselves.
TEST_F(Scenes, TellOfWhatTheyAreMade) {
  const std::string chair = "quelt://here/files/c/chair.glb", door = "quelt://here/files/d/door.glb";
  Json placed = Element("1", "Chair"), piece = Element("2", "Weight");
  placed["Fichier"] = chair;
  piece["Description"] = "PhysicsLabPrefabs/weight";
  Save(ada, {{"Documents", {placed, piece}},
             {"ElementsEnvironnement", {{{"Id", "0"}, {"randomNumber", "3"}, {"OBJFile", door}}}},
             {"environnementUnity", {{"identifier", "Harbour"}}}});
  const auto offers = backend.storage.Read([&](Database& database) { return OffersOf(database, ToNumber(scene)); });
  for (const std::string& one : {chair, door, std::string("PhysicsLabPrefabs/weight"), std::string("Harbour")})
    EXPECT_THAT(offers, testing::Contains(one));
}

// A field that is missing and one that is null both mean "leave it" here. The second edit changes
// the title to "Port" and nothing else, though it sends null for the description and the tags.
TEST_F(Scenes, OnlyWhatIsSentIsChanged) {
  ada.Post("/tps/edit", {{"Id", space}, {"Description", "Ships and sea"}});
  ada.Post("/tps/edit", {{"Id", space}, {"Titre", "Port"}, {"Description", nullptr}, {"Tags", nullptr}});
  const Json changed = ada.Get("/tps/getAll/" + std::to_string(ada.id))["data"][0];
  // Joined into one text, so that a failure shows all four fields at once.
  EXPECT_EQ(TextOf(changed, "Titre") + "|" + TextOf(changed, "Description") + "|" + TextOf(changed, "Tags") + "|" +
                TextOf(changed, "See"),
            "Port|Ships and sea|ships,sea|1");
  ada.Post("/scenes/edit", {{"Id", scene}, {"Description", "Where ships land"}, {"environnementUnity", "Harbour"}});
  ada.Post("/scenes/edit", {{"Id", scene}, {"Visibility", "unlisted"}});
  const Json listed = ada.Post("/scenes/getAll", {{"Id", space}})["data"][0];
  EXPECT_EQ(TextOf(listed, "Titre") + "|" + TextOf(listed, "Description") + "|" + TextOf(listed, "environnementUnity"),
            "Quay|Where ships land|Harbour");
}

// The service knows a French wording for this English title and its tags. A space with that title
// is shown and found in the language of whoever asks, while it is stored once.
TEST_F(Scenes, WithWhichTheServiceBeganSpeakTheLanguageOfWhoAsks) {
  const std::string english = "Planets above our heads", french = "Des planètes au-dessus de nos têtes";
  const Json made =
      ada.Post("/tps/add", {{"Type", "VR"}, {"Titre", english}, {"Tags", {"stars", "safety"}}, {"See", 1}});
  space = TextOf(made, "id");
  AddScene("Jupiter");
  // Gives the titles in the order of the list, each followed by a bar, so order and number are
  // checked along with the words.
  const auto found = [&](const char* words) {
    std::string titles;
    const Json list = bob.Post("/tps/list", {{"page", 1}, {"limit", 9}, {"query", words}});
    for (const Json& one : list["data"]) titles += TextOf(one, "Titre") + "|";
    return titles;
  };
  EXPECT_EQ(found("planet"), english + "|");
  bob.language = ada.language = "fr";
  // The query lacks the accent that the title has and still finds it.
  EXPECT_EQ(found("planetes"), french + "|") << "as they read it";
  EXPECT_EQ(found("sécurité"), french + "|") << "also its tags";
  EXPECT_EQ(found(""), french + "|Harbour|");
  // She sends back the French title as she read it. It is recognised as the wording of the stored
  // one and not taken for a new name, so bob still reads English, while her own description is
  // found in either language.
  ada.Post("/tps/edit", {{"Id", made["id"]}, {"Titre", french}, {"Description", "Huit"}});
  bob.language = "en";
  EXPECT_EQ(found("huit"), english + "|") << "its owner has changed only what they say of it";
}

// Two rooms save the same thing in the same second: each has changed something else of it.
TEST_F(Scenes, TwoWhoSaveOneThingLoseNothing) {
  Json lamp = Element("1", "Lamp");
  lamp["properties"] = {{"card", {{"text", "old"}}}};
  Save(ada, {{"Documents", {lamp}}});
  // Both changes start from the same lamp, as on two devices that have read it and not yet heard
  // of each other. The second save still has the lamp without a position; as that equals its
  // "before", the 5 stays. The comparison goes down into the properties, so the text becomes "new"
  // beside it.
  Json moved = lamp, told = lamp;
  moved["PositionX"] = "5";
  told["properties"]["card"]["text"] = "new";
  for (const Json& one : {moved, told}) Save(ada, {{"Documents", {one}}, {"before", {{"Documents", {lamp}}}}});
  const Json saved = Details(ada)["data"]["Documents"][0];
  EXPECT_EQ(TextOf(saved, "PositionX") + TextOf(saved["properties"]["card"], "text"), "5new");
  // Without "before" the record stands for the whole element, and the position that it lacks is
  // cleared.
  Save(ada, {{"Documents", {lamp}}});
  EXPECT_EQ(TextOf(Details(ada)["data"]["Documents"][0], "PositionX"), "") << "who doesn't say what he read means all";
}

// Everybody's writes wait for one that names hundreds of thousands.
TEST_F(Scenes, TakeNoMoreThingsAtOnceThanTheyHold) {
  // The scene holds none of these, so both requests are refused for the number of records alone,
  // not for what they would do.
  Json gone = Json::array(), moving = Json::array();
  for (int i = 0; i < 20'001; ++i) {
    gone.push_back({{"randomNumber", std::to_string(i)}});
    moving.push_back({{"SceneId", scene}, {"objectid", std::to_string(i)}});
  }
  ada.Post("/scenes/deleteObjects/" + scene, {{"Textes", gone}});
  EXPECT_EQ(ada.status, 413);
  ada.Post("/animations/save", moving);
  EXPECT_EQ(ada.status, 413);
}

TEST_F(Scenes, WhoTriesManyAddressesSoonHasToWait) {
  int answered = 0;
  for (int i = 0; i < 10; ++i) {
    Json addresses = Json::array();
    // The numbers run on across the requests, 0 to 198, then 199 to 397 and so on, so no address
    // is asked twice. Two answers at most means that 398 addresses are the most that get through.
    for (int j = 0; j < 199; ++j) addresses.push_back("nobody" + std::to_string(i * 199 + j) + "@example.org");
    ada.Post("/Users/resolve", {{"emails", addresses}});
    answered += ada.status == 200;
  }
  EXPECT_LE(answered, 2);
}

// A scene is measured once for a request, however many records that has: everybody else waits meanwhile.
TEST_F(Scenes, ManyAnimationsAreSavedAsFastInALargeScene) {
  Json records = Json::array(), texts = Json::array();
  // Many records but only three different objects without any steps: the work lies in the number
  // of records, while hardly anything is stored.
  for (int i = 0; i < 4000; ++i)
    records.push_back({{"SceneId", scene}, {"objectid", std::to_string(i % 3)}, {"animations", Json::array()}});
  const auto save = [&] {
    // Measures processor time, not time on the wall, so that waiting for other programs counts
    // less.
    const std::clock_t began = std::clock();
    EXPECT_EQ(ada.Post("/animations/save", records)["success"], true);
    return static_cast<double>(std::clock() - began) / CLOCKS_PER_SEC;
  };
  const double small = save();
  // Fifteen million characters make measuring the scene expensive. Done once for a request that
  // hardly shows; done for each of the 4000 records it would go far past the bound. The 0.3
  // seconds allow for chance when the first time is tiny: 0.1 gives a bound of 0.7.
  for (int i = 0; i < 15; ++i)
    texts.push_back({{"randomNumber", std::to_string(i)}, {"Text", std::string(1'000'000, 'x')}});
  EXPECT_EQ(Save(ada, {{"Textes", texts}})["success"], true);
  EXPECT_LT(save(), 4 * small + 0.3);
}

// Else one person could fill everybody's list with them.
TEST_F(Scenes, SpacesThatNobodyCanEnterAreOnlyInTheListsOfTheirMakers) {
  // A set, as neither the order nor repeated titles matter here.
  const auto titles = [](const Visitor& who) {
    std::set<std::string> found;
    const Json list = who.Post("/tps/list", {{"page", 1}, {"limit", 1000}, {"query", ""}});
    for (const Json& one : list["data"]) found.insert(TextOf(one, "Titre"));
    return found;
  };
  const Json empty{{"Titre", "Empty"}, {"See", 1}};
  ada.Post("/tps/add", empty);
  EXPECT_EQ(titles(ada), (std::set<std::string>{"Harbour", "Empty"}));
  EXPECT_EQ(titles(bob), (std::set<std::string>{"Harbour"}));
  // Making empty spaces ends too: before 200 more are made, the service refuses with 409.
  for (int i = 0; i < 200 && ada.status == 200; ++i) ada.Post("/tps/add", empty);
  EXPECT_EQ(ada.status, 409);
}

// Everybody waits for a write: it only hides them.
TEST_F(Scenes, AreGoneForAllAtOnceWhenTheyAreDeletedAndWhatTheyHeldFollows) {
  // Counts rows in the tables themselves, so what is deleted for the visitors but still stored is
  // counted as well.
  const auto count = [&] {
    return backend.storage.Read([](Database& database) {
      Rows rows = database.Ask("SELECT (SELECT count(*) FROM elements) + (SELECT count(*) FROM scenes)");
      rows.Next();
      return rows.Number(0);
    });
  };
  AddScene("Pier");
  Json texts = Json::array();
  for (int i = 0; i < 5000; ++i) texts.push_back({{"randomNumber", std::to_string(i)}, {"Text", "word"}});
  Save(ada, {{"Textes", texts}});
  // 5000 texts and two scenes, the one from SetUp and "Pier".
  ASSERT_EQ(count(), 5002);
  ada.Post("/scenes/delete", {{"Id", scene}});
  for (const Visitor* who : {&ada, &bob}) {
    Details(*who);
    EXPECT_EQ(who->status, 404);
  }
  // These writes change nothing themselves. What a deletion has hidden is cleared away along with
  // later writes, and twenty of them have to be enough for all 5000 texts.
  const auto othersWrite = [&] {
    for (int i = 0; i < 20; ++i) backend.storage.Write([](Database&) {});
  };
  othersWrite();
  // "Pier" is left, until its space is deleted and takes it along.
  EXPECT_EQ(count(), 1);
  ada.Post("/tps/delete", {{"Id", space}});
  othersWrite();
  EXPECT_EQ(count(), 0);
}

// Everybody waits while a scene is saved.
TEST_F(Scenes, KeepNothingOfWhatTheyNameAndIsNotThere) {
  // Counts what is noted about mentioned PDFs and files, to show that names which lead nowhere
  // leave no rows behind.
  const auto named = [&] {
    return backend.storage.Read([](Database& database) {
      Rows rows = database.Ask("SELECT (SELECT count(*) FROM namedPdfs) + (SELECT count(*) FROM fileUses)");
      rows.Next();
      return rows.Number(0);
    });
  };
  const int64_t before = named();
  std::string words;
  // Each turn names one PDF by its number and one file whose name has 32 characters: 28 times the
  // letter a and a number from 1001 to 1900. That makes 1800 mentions in a text.
  for (int i = 1; i <= 900; ++i)
    words += "pdf:" + std::to_string(i) + " files/" + std::string(28, 'a') + std::to_string(1000 + i);
  Json texts = Json::array();
  for (const char* number : {"1", "2"}) texts.push_back({{"randomNumber", number}, {"Text", words}});
  Save(ada, {{"Textes", texts}});
  EXPECT_EQ(ada.status, 200);
  EXPECT_EQ(named(), before);
  // Now 59 texts with about 106,000 mentions. They have some 2.4 million characters, far fewer
  // than the 15 million that another test saves at once, so it is the number of names that is
  // refused.
  for (int i = 3; i < 60; ++i) texts.push_back({{"randomNumber", std::to_string(i)}, {"Text", words}});
  Save(ada, {{"Textes", texts}});
  EXPECT_EQ(ada.status, 413);
}

// Else nobody could tidy up, or mend a typing error.
TEST_F(Scenes, WhoKeepsTooMuchMaySaveWhatMakesThemNoLarger) {
  const auto save = [&](const char* word) {
    Save(ada, {{"Textes", {{{"randomNumber", "1"}, {"Text", word}}}}});
    return ada.status;
  };
  EXPECT_EQ(save("a plate"), 200);
  // A row without a file is enough to put her over what she may keep.
  backend.storage.Write([&](Database& database) {
    database.Run("INSERT INTO uploads (name, person, bytes) VALUES ('large', ?, 2000000000)", ada.id);
  });
  // From "a plate" to "a place" the length stays 7, which is allowed. The 16 characters of "a
  // place for more" would add to it and are refused; "place" is shorter and passes.
  EXPECT_EQ(save("a place"), 200);
  EXPECT_EQ(save("a place for more"), 413);
  EXPECT_EQ(save("place"), 200);
}

// What somebody adds to another's scene counts for the one who added it, not for the scene's
// owner, and what is deleted no longer counts.
TEST_F(Scenes, WhatOthersAddCountsForThem) {
  ada.Post("/ScenePermissions/grant", {{"sceneId", ToNumber(scene)}, {"userId", bob.id}, {"canEditScene", true}});
  const auto thing = [](const char* number, size_t bytes) {
    return Json{{"randomNumber", number}, {"Text", std::string(bytes, 'x')}};
  };
  Save(ada, {{"Textes", {thing("1", 50'000)}}});
  Save(bob, {{"Textes", {thing("2", 100'000), thing("3", 400'000)}}});
  // Deleting goes by the number; the text of one character sent along plays no part.
  bob.Post("/scenes/deleteObjects/" + scene, {{"Textes", {thing("3", 1)}}});
  Backend later(place.folder);  // this one has counted before
  // Dividing whole numbers drops the rest, so the small amounts that come with each record don't
  // matter: 52,000 gives 1. Ada has her 50,000, and bob has the 100,000 left after his 400,000 are
  // deleted.
  const auto kept = [&](const Visitor& who) { return later.storageUse.BesideFiles(later.storage, who.id) / 50'000; };
  EXPECT_EQ(kept(ada), 1);
  EXPECT_EQ(kept(bob), 2);
}
