#include <gtest/gtest.h>

#include "content/people/PersonModel.h"
#include "engine/files/ModelData.h"

namespace {

TEST(Person, AnyLookMakesASoundModel) {
  PersonLook odd;
  odd.height = NAN;
  odd.build = 50;
  odd.cap = true;
  PersonLook old;
  old.age = PersonLook::Old;
  old.head = PersonLook::Square;
  old.beard = PersonLook::Full;
  old.glasses = old.skirt = true;
  old.top = PersonLook::Cardigan;
  for (PersonLook look :
       {PersonLook{}, PersonLook::Number(1), PersonLook::Number(2), PersonLook::Number(3), odd, old}) {
    PersonModel person(look);
    ModelData read;
    ASSERT_EQ(ModelData::Read(person.Glb(), read), "");
    ASSERT_EQ(read.meshes.size(), 2u);
    EXPECT_EQ(read.meshes[0].shapeNames,
              (std::vector<std::string>{"eyeBlink", "mouthSmile", "jawOpen", "browInnerUp", "mouthFunnel",
                                        "eyeWideLeft", "eyeWideRight", "mouthLeft", "mouthFrown"}));
    EXPECT_LT(read.Triangles(), 14'000u);
    Bounds bounds;
    for (const ModelData::Mesh& mesh : read.meshes) {
      const ModelData::Part& part = mesh.parts.at(0);
      for (size_t i = 0; i < part.positions.size(); ++i) {
        bounds.Add(part.positions[i]);
        Vector4 weight = part.weights[i];
        ASSERT_NEAR(weight.x + weight.y + weight.z + weight.w, 1, 1e-3f);
        ASSERT_NEAR(part.normals[i].Length(), 1, 1e-3f);
      }
    }
    EXPECT_NEAR(bounds.min.y, 0, 0.01f);
    if (std::isfinite(look.height)) EXPECT_NEAR(bounds.max.y, look.height, 0.12f);  // with hair
    EXPECT_GT(bounds.size().x, 1.2f);
    EXPECT_LT(bounds.size().z, 0.6f);
  }
}

// They look friendly, and one still sees who smiles and who minds.
TEST(Person, SmilesALittleUnlessTheyMind) {
  const PersonModel person{PersonLook{}};
  const auto corners = [&](std::string_view name) {  // how far they rise
    const auto& found = *std::ranges::find(person.face.expressions, name, &PersonModel::Expression::name);
    const auto [lowest, highest] = std::ranges::minmax(found.moves, {}, &Vector3::y);
    return highest.y > -lowest.y ? highest.y : lowest.y;
  };
  EXPECT_GT(corners("mouthSmile"), 0.008f);
  EXPECT_LT(corners("mouthFrown"), -0.008f);
}

// A face that loses triangles, or a garment turned inside out, shows as a hole.
TEST(Person, IsClosedWhereItIsSeen) {
  PersonModel person{PersonLook{}};
  // Rays from all sides at the height of face, chest and hips meet the outside first.
  for (float height : {0.1f, 0.5f, 0.95f, 1.15f, 1.3f, 1.5f, 1.65f}) {
    for (int i = 0; i < 36; ++i) {
      float turn = 2 * Pi * static_cast<float>(i) / 36;
      Vector3 from{3 * std::sin(turn), height * 0.967f, 3 * std::cos(turn)}, way = -Vector3{from.x, 0, from.z}.Unit();
      float nearest = 1e9f;
      bool outside = false;
      for (const PersonModel::Mesh* mesh : {&person.body, &person.face}) {
        for (const auto& triangle : mesh->triangles) {
          Vector3 a = mesh->points[triangle[0]].place, b = mesh->points[triangle[1]].place - a,
                  c = mesh->points[triangle[2]].place - a;
          Vector3 p = Cross(way, c), at = from - a;
          float determinant = Dot(b, p);
          if (std::abs(determinant) < 1e-12f) continue;
          float u = Dot(at, p) / determinant, v = Dot(way, Cross(at, b)) / determinant,
                t = Dot(c, Cross(at, b)) / determinant;
          if (u < 0 || v < 0 || u + v > 1 || t <= 0 || t >= nearest) continue;
          nearest = t;
          outside = determinant > 0;
        }
      }
      if (nearest < 1e9f)
        EXPECT_TRUE(outside) << "height " << height << ", side " << i * 10;
      else
        EXPECT_LT(height, 0.9f) << "side " << i * 10;  // between the legs
    }
  }
}

}  // namespace
