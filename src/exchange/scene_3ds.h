// What 3DS files hold of a scene: named objects of triangles, materials, and which faces have which material.
#pragma once
#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

struct Scene3ds {
  using Color = std::array<uint8_t, 3>;

  struct Face {
    uint16_t a, b, c;
    bool showsAB, showsBC, showsCA;
  };
  struct Object {
    std::string name;
    std::vector<std::array<float, 3>> vertices;  // none: a light or a camera
    std::vector<Face> faces;
  };
  enum Map { kTexture = 1, kBump, kReflection, kOpacity };
  struct Material {
    std::map<int, std::string> maps;  // the files by kind
    Color ambient{}, diffuse{}, specular{};
    int shininess = 0, transparency = 0;  // percent
  };
  using FaceGroups = std::map<std::string, std::vector<uint16_t>>;  // faces by material

  // Names are bytes in the code page of whoever wrote them. Objects may have the same name: they share their groups.
  std::vector<Object> objects;
  std::map<std::string, Material> materials;
  std::map<std::string, FaceGroups> faceGroups;
  std::map<std::string, std::string> lastMaterials;  // by object
  bool isCutOff = false;                             // the end of the file is missing
};

// Nothing when the bytes are no 3DS file. What is damaged or cut off ends the part that it belongs to.
std::optional<Scene3ds> readScene3ds(std::string_view file);
