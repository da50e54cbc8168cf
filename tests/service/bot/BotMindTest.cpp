/*
 * Puts questions in English and French to a bot that knows one place, its people and its things,
 * and compares the answers word for word. An answer is either plain speech or a text from which
 * BotAnswer::Actions reads a list of actions; Short turns both into one readable line, so that a
 * table of cases can hold either. What was said before reaches the bot only through its field
 * "before".
 */
#include <gtest/gtest.h>

#include "rooms/bot/BotAnswer.h"
#include "service/bot/BotMind.h"

namespace {

// Some entries are near each other on purpose: Chair stands here and is offered beside Armchair,
// and "Red balloon" has a colour in its name.
BotMind Mind() {
  return {.asker = "Mila",
          .place = "Sunstroke",
          .description = "Shade, water, rest.",
          .people = {"Mila", "Jonas"},
          .things = {{"Chair", ""}, {"Globe", "It turns once a day."}, {"Red balloon", ""}},
          .offered = {"Cube", "Armchair", "Chair", "Low table"},
          .mayEdit = true};
}

// "color Chair #D8453E; rename Chair Throne", or the words as they are.
std::string Short(const std::string& answer) {
  // Plain speech yields no actions and comes back unchanged, which lets the same table check talk
  // and deeds.
  const auto actions = BotAnswer::Actions(answer);
  if (!actions) return answer;
  std::string text;
  for (const InteractionObject& one : *actions) {
    text +=
        (text.empty() ? "" : "; ") + one.action + " " + one.objectToAffect + (one.param.empty() ? "" : " ") + one.param;
  }
  return text;
}

TEST(BotMind, UnderstandsWhatItIsAskedInTwoLanguages) {
  // Where several readings are possible, the cases fix one. "Make the red balloon green" takes red
  // as part of the name and green as the colour. "The chair beside the globe" is the chair. "It"
  // means what the same sentence has just added. A ball becomes a Sphere though none is among the
  // things offered, and "balloon" alone finds "Red balloon".
  const struct {
    const char *question, *answer;
  } cases[] = {{"Who is here?", "2 people are here: Mila, Jonas."},
               {"Qui est là ?", "2 personnes sont là : Mila, Jonas."},
               {"what stands here", "Here you find: Chair, Globe, Red balloon."},
               {"Qu’est-ce qu’il y a ici ?", "Ici, vous trouvez : Chair, Globe, Red balloon."},
               {"What is the globe?", "Globe: It turns once a day."},
               {"Parle-moi du globe", "Globe : It turns once a day."},
               {"Where am I?", "You are in “Sunstroke”. Shade, water, rest."},
               {"Make the chair red", "color Chair #D8453E"},
               {"Rends la chaise rouge, s'il te plaît", "color Chair #D8453E"},
               {"Nirk, please add a chair and make it blue", "spawn Chair; color Chair #3F6FD8"},
               {"Ajoute une table basse puis peins-la en vert", "spawn Low table; color Low table #3E9B6A"},
               {"make the red balloon green", "color Red balloon #3E9B6A"},
               {"add a red cube", "spawn Cube; color Cube #D8453E"},
               {"Put a red ball in front of me", "spawn Sphere; color Sphere #D8453E"},
               {"Mets une boule rouge devant moi", "spawn Sphere; color Sphere #D8453E"},
               {"make the chair beside the globe green", "color Chair #3E9B6A"},
               {"hide the globe", "hide Globe"},
               {"Montre le globe", "show Globe"},
               {"delete the balloon", "destroy Red balloon"},
               {"rename the chair to Queen's throne", "rename Chair Queen's throne"},
               {"remove the dragon", "destroy dragon"},  // the program says that there is none
               {"Make everything red", "color everything #D8453E"},
               {"Hello", "Hello Mila! Ask me who is here, what stands here, or about one of the objects."}};
  for (const auto& [question, answer] : cases) EXPECT_EQ(Short(Mind().Answer(question)), answer) << question;
}

TEST(BotMind, CallsThingsAsTheAskerDoes) {
  BotMind mind = Mind();
  // The third member is a second name to ask by. The answer still uses the first name, and the
  // question's language decides the space before the colon. "Lounge chair" must win over the plain
  // Chair, which is here too.
  mind.things.push_back({"Chaise longue", "À l’ombre.", "Lounge chair"});
  EXPECT_EQ(mind.Answer("Qu’est-ce que la chaise longue ?"), "Chaise longue : À l’ombre.");
  EXPECT_EQ(mind.Answer("What is the lounge chair?"), "Chaise longue: À l’ombre.");
}

TEST(BotMind, KnowsWhatSignsSay) {
  BotMind mind = Mind();
  // The first line of such a name is what people call the sign, the rest is what it says. Talk
  // uses the first line, but an action carries the whole name, line break included.
  mind.things = {{"Shade\nHead and back raised", ""}, {"Water\nSmall sips", ""}, {"Chair", ""}};
  const struct {
    const char *question, *answer;
  } cases[] = {{"What helps against sunstroke?",
                "I only know what the signs here say. Shade: Head and back raised – Water: Small sips"},
               {"What is the shade?", "Shade: Head and back raised"},
               {"what stands here", "Here you find: Shade, Water, Chair."},
               {"hide the water", "hide Water\nSmall sips"}};
  for (const auto& [question, answer] : cases) EXPECT_EQ(Short(mind.Answer(question)), answer) << question;
}

TEST(BotMind, ItIsWhatWasSpokenOfBefore) {
  BotMind mind = Mind();
  // A rename hands on the new name: after "rename Chair Throne", "it" would be Throne. If the
  // words before held no action, the bot asks back instead of picking something.
  const struct {
    const char *before, *question, *answer;
  } cases[] = {{"Add a chair and paint it red", "Make it blue", "color Chair #3F6FD8"},
               {"rename the globe to Earth", "hide it", "hide Earth"},
               {"Who is here?", "Make it blue", "What should I do that with? Please name the object."}};
  for (const auto& [before, question, answer] : cases) {
    // The raw answer goes in, not its Short form, because the bot has to find the actions in it.
    mind.before = mind.Answer(before);
    EXPECT_EQ(Short(mind.Answer(question)), answer) << before;
    // Otherwise the first question of the next case would be answered with this one's past.
    mind.before = "";
  }
}

TEST(BotMind, ActsForThoseAloneWhoMayEdit) {
  BotMind mind = Mind();
  mind.mayEdit = false;
  // Whoever may not edit gets mere words, in both languages.
  for (const char* question : {"Delete the chair", "Supprime la chaise"})
    EXPECT_FALSE(BotAnswer::Actions(mind.Answer(question))) << question;
}

TEST(BotMind, DoesOnlySoMuchAtOnce) {
  std::string question;
  // With 80 wishes in one sentence none is carried out, not even the first few.
  for (int i = 0; i < 80; ++i) question += "add a cube,";
  EXPECT_FALSE(BotAnswer::Actions(Mind().Answer(question)));
}

}  // namespace
