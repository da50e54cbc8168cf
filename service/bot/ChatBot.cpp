/*
 * Answers a chat question over HTTP. Ask checks the newest message and the person's pace, then
 * fills a BotMind with the people around them and, where the room has a scene, with what the
 * database holds of it. LookAround translates with the mind's language, so that has to be set
 * before. The earlier questions are answered again on the same mind, which gives the newest one
 * something to refer to.
 */
#include "service/bot/ChatBot.h"

#include "base/Text.h"
#include "rooms/bot/BotAnswer.h"
#include "service/accounts/StockWords.h"
#include "service/bot/BotMind.h"
#include "service/routing/Backend.h"
#include "service/spaces/ElementNames.h"
#include "service/spaces/Rights.h"

namespace {

// A thing's description, in the language of the person who asks.
std::string AboutOf(const Json& element, std::string_view language) {
  const Json& kept = PartOf(element, "properties");
  const Json properties = kept.is_string() ? ReadJson(kept.get<std::string>()).OrDefault() : kept;
  const Json& text = PartOf(PartOf(properties, "info"), "text");
  if (text.is_string()) return text.get<std::string>();
  // Here there is one text for each language: {"en": "A lamp"} asked for in "fr" has none of its
  // own and gives "A lamp".
  const std::string own = TextOf(text, language);
  return own.empty() ? TextOf(text, "en") : own;
}

std::string NameOf(const Json& element) {
  for (const char* key : {"Titre", "Nom", "Text"}) {
    if (std::string name = TextOf(element, key); !name.empty()) return name;
  }
  return "";
}

// Things are called as the room calls them now; what they say of themselves stands where the scene is kept.
void LookAround(BotMind& mind, Database& database, const WhatIsHere& here) {
  std::map<std::string, BotMind::Thing> saved;
  Rows rows = database.Ask("SELECT number, content FROM elements WHERE scene = ?", here.scene);
  while (rows.Next()) {
    const std::string_view content = rows.Text(1);
    // The raw text is translated before it is parsed, so name and description come out in the
    // asker's language. The untranslated text gives the third field.
    const Json element = ReadJson(ElementNames::Translate(content, mind.languages)).OrDefault();
    saved[std::string(rows.Text(0))] = {NameOf(element), AboutOf(element, mind.languages),
                                        NameOf(ReadJson(content).OrDefault())};
  }
  for (const WhatIsHere::Thing& thing : here.things) {
    const auto known = saved.find(thing.number);
    // The room's list decides what is there and in which order. A thing without a number, or with
    // one the scene doesn't hold, starts blank and has only the name the room gives it.
    BotMind::Thing found = thing.number.empty() || known == saved.end() ? BotMind::Thing() : known->second;
    if (!thing.name.empty()) found.name = found.english = thing.name;
    if (!Text::IsBlank(found.name)) mind.things.push_back(std::move(found));
  }
}

HttpResponse Ask(Call& call) {
  const Json& asked = PartOf(call.body, "message");
  // Anything but a list that ends in a string counts as no question.
  const std::string question = asked.is_array() && !asked.empty() && asked.back().is_string() ? asked.back() : "";
  if (Text::IsBlank(question)) throw Refusal{400, "question_required", "There is no question."};
  if (Text::Length(question) > BotAnswer::LongestQuestion) throw Refusal{400, "too_long", "This question is too long."};
  if (!call.backend.given.MayAsk(call.person.id))
    throw Refusal{429, "too_fast", "One question after the other, please."};

  BotMind mind{.asker = call.person.name};
  const std::string languages(call.request.Header("accept-language"));
  // "fr-FR,fr;q=0.9" becomes "fr"; without the header the default stays.
  if (!languages.empty()) mind.languages = languages.substr(0, 2);
  const std::optional<WhatIsHere> here = call.backend.around(call.person.id);
  if (here) mind.people = here->people;
  call.backend.storage.Read([&](Database& database) {
    // Outside a scene the mind keeps its defaults: nothing placed, nothing offered, no right to
    // edit.
    if (!here || here->scene <= 0) return;
    const SceneRights rights = SceneToEnter(database, call.person, here->scene);
    mind.mayEdit = rights.mayEdit;
    Rows scene = database.Ask("SELECT title, description FROM scenes WHERE id = ?", here->scene);
    if (scene.Next()) {
      const StockWords words(mind.languages, StockWords::Spaces);
      mind.place = words(scene.Text(0));
      mind.description = words(scene.Text(1));
    }
    LookAround(mind, database, *here);
    mind.offered = {"Cube", "Sphere", "Capsule", "Light",
                    "Text"};  // every toolbox has them, and these of the catalogue
    // Places are counted before the type is looked at: if the first of a category is of another
    // type and the next three are 3d, only the second and third are offered.
    Rows offered = database.Ask(
        "SELECT name FROM (SELECT catalogue.name, type, row_number() OVER (PARTITION BY category ORDER BY catalogue.id)"
        " place FROM catalogue JOIN catalogueCategories ON catalogueCategories.id = category) WHERE place <= 3"
        " AND type = '3d'");
    while (offered.Next()) mind.offered.emplace_back(offered.Text(0));
  });
  // The questions before this one: "it" may be what they were about.
  constexpr size_t Earlier = 4;
  // Of seven messages, this starts at 7 - 5 = 2 and answers 2 to 5; the last, 6, is the question
  // itself.
  for (size_t i = asked.size() - std::min(asked.size(), Earlier + 1); i + 1 < asked.size(); ++i) {
    const std::string one = AsText(asked[i]).value_or("");
    std::string said = Text::Length(one) <= BotAnswer::LongestQuestion ? mind.Answer(one) : "";
    // The next round already sees this. An answer without actions leaves the former one standing.
    if (BotAnswer::Actions(said)) mind.before = std::move(said);
  }
  std::string answer = mind.Answer(question);
  call.backend.given.Note(call.person.id, question, answer);
  return Reply::Whole({{"message", answer}});
}

}  // namespace

void AddChatBot(Backend& backend) { backend.routes.Works("POST /chat/get", Ask); }
