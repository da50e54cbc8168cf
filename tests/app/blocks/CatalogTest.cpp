// The blocks that there are: the program's own, and what the backend has beyond them.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/ApiConnection.h"
#include "app/blocks/language/BlockCatalog.h"
#include "app/blocks/language/BlockText.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "tests/support/app/SmallWeb.h"

namespace {

TEST(BlockCatalog, TakesWhatTheBackendHasBeyondIt) {
  // Whatever is asked for, this server gives the same catalog: one block that the program has
  // already, and one that it lacks.
  SmallWeb web([](const HttpRequest&) {
    HttpResponse answer;
    answer.body = R"({"schemaVersion":1,"blocks":[
      {"identifier":"control_if","color":"#000000","label":{"unity":"theirs"}},
      {"identifier":"new_block","color":"#F00","commandKind":"control_repeat","categoryId":"cat_unknown","subcategoryId":"sub",
       "shape":{"hasPrevious":false,"hasNext":true},"label":{"blockly":"say {word}"},
       "parameters":[{"name":"word","type":"custom_dropdown:words","default":"2,5"}],
       "innerBlocks":[{"name":"body"}]}],
      "dropdowns":{"words":[{"label":"One","value":"1"},{"label":"Two","value":"2"}]}})";
    return answer;
  });
  Stage stage(StartQuelt);
  // Has to be set before the load, which asks this address.
  ApiConnection::Instance->Domain = web.Link("");
  size_t before = BlockCatalog::Definitions().size();
  Task<> load = BlockCatalog::LoadAsync("my page", true);
  // No frame has run since the load began, so its answer can't be in yet.
  EXPECT_FALSE(BlockCatalog::IsReady());
  ASSERT_TRUE(SmallWeb::Until(stage, [&] { return load.Done(); }));
  EXPECT_TRUE(BlockCatalog::IsReady());
  // Two blocks were sent, but control_if exists already and keeps its own definition, so the count
  // grows by one.
  EXPECT_EQ(BlockCatalog::Definitions().size(), before + 1);
  EXPECT_NE(BlockCatalog::Find("control_if")->displayTemplate, "theirs");
  const BlockDefinition* added = BlockCatalog::Find("new_block");
  ASSERT_TRUE(added && added->category);
  // The category cat_unknown doesn't exist here, so the block goes to "More" instead of being left
  // without a place in the palette.
  EXPECT_EQ(added->category->categoryName, "More");
  EXPECT_FALSE(added->subcategory);
  EXPECT_EQ(added->CommandKind(), "control_repeat");
  EXPECT_EQ(added->blockColor, Color(1, 0, 0));
  // Nothing may stand before it and something may follow, so it connects at its lower edge alone.
  EXPECT_EQ(added->connection, Connection::Bottom);
  EXPECT_EQ(added->BodySocketCount(), 1u);
  // The list keeps the labels, "One" and "Two", and not the values "1" and "2".
  EXPECT_EQ(added->parameters[0].staticOptions, (std::vector<std::string>{"One", "Two"}));
  // A comma counts as the decimal sign, so "2,5" is read as 2.5.
  EXPECT_EQ(added->parameters[0].defaultNumericValue, 2.5f);
}

TEST(BlockCatalog, KnowsWhatTypesMean) {
  Stage stage(StartQuelt);
  using enum ParameterType;
  struct Case {
    const char* type;
    ParameterType means;
    const char* provider = "";
  };
  // A custom_dropdown type with a known list becomes a dynamic one with its provider's key. With
  // an unknown list it stays a static dropdown, and a type that nobody knows, such as the misspelt
  // "sceneobjects.audio", falls back to text.
  for (const Case& one : {Case{"", String},
                          {"number", Float},
                          {"integer", Int},
                          {"boolean", Bool},
                          {"variable_value", VariableValue},
                          {"message", DynamicDropdown, "messages"},
                          {"custom_dropdown:audience", DynamicDropdown, "audience.audience"},
                          {"custom_dropdown:nobody", StaticDropdown},
                          {"scene_objects.audio", DynamicDropdown, "scene_objects.audio"},
                          {"sceneobjects.audio", String}}) {
    auto mapping = ParamTypeMapper::ToParameterType(one.type, std::nullopt, BlockCatalog::Dropdowns());
    EXPECT_EQ(mapping.Type, one.means) << one.type;
    EXPECT_EQ(mapping.DynamicProviderKey, one.provider) << one.type;
  }
}

// A block that the backend adds can choose among the same things as the program's own.
TEST(BlockCatalog, EveryListThatATypeMeansIsThere) {
  Stage stage(StartQuelt);
  for (const char* type :
       {"variable", "variable_numeric", "message", "page", "key", "scene_object", "scene_object_audio",
        "scene_object_animation", "animation_clip", "scene_objects.with_anim_system", "anim_system_clips_on_target"}) {
    auto mapping = ParamTypeMapper::ToParameterType(type, std::nullopt, BlockCatalog::Dropdowns());
    // The mapping gives just a key. If no provider is registered under it, the block would have a
    // list without entries, so the key is looked up as well.
    EXPECT_TRUE(DynamicDropdownRegistry::Get(mapping.DynamicProviderKey)) << type;
  }
}

// What one chooses in a block is said in the language of whoever writes it.
TEST(BlockCatalog, EveryChoiceHasItsWords) {
  Stage stage(StartQuelt);
  const auto has = [](const std::string& key) { return Quelt::UI::QueltLoc::Exists("blockopt." + key); };
  for (const Own<BlockDefinition>& block : BlockCatalog::Definitions()) {
    for (const auto& parameter : block->parameters) {
      for (const std::string& choice : parameter.staticOptions) {
        const std::string slug = BlockText::Slug(choice);
        // The words can stand under the choice alone, as blockopt.slug, or under the block and the
        // choice, as blockopt.blockId.slug, where one block needs its own. A choice with an empty
        // slug needs none.
        EXPECT_TRUE(slug.empty() || has(slug) || has(block->blockId + "." + slug)) << block->blockId << ": " << choice;
      }
    }
  }
}

}  // namespace
