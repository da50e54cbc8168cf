/*
 * Walks the shader folder and builds every pass of the shaders found there in its barest and its
 * fullest form, so that code behind a keyword is compiled too.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "base/data/Assets.h"
#include "engine/render/Shader.h"

// Each one with nothing set and with everything set, in all its passes, at rest and bent by bones.
TEST(Shader, AllThatComeWithTheProgramCompile) {
  std::filesystem::path folder = Assets::Path("shaders");
  int count = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
    std::filesystem::path name = std::filesystem::relative(file.path(), folder).replace_extension();
    if (file.is_directory() || !name.has_parent_path() || *name.begin() == "parts") continue;
    const Shader* shader = Shader::Find(name.string());
    ASSERT_TRUE(shader) << name;
    ++count;
    for (int pass = 0; pass < static_cast<int>(shader->passes().size()); ++pass) {
      EXPECT_TRUE(shader->Variant(pass, 0, 0, 0)) << name;
      // One bit for each: three keywords give (1 << 3) - 1 = 7, all of them on.
      uint32_t keywords = (1u << shader->keywords().size()) - 1, textures = (1u << shader->textures()) - 1;
      EXPECT_TRUE(shader->Variant(pass, keywords, textures, Shader::Skinned)) << name;
    }
  }
  // Without this a nearly empty folder would pass.
  EXPECT_GE(count, 20);
}
