// Parses 3DS files: named triangle meshes, materials, and the assignment of materials to faces.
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
    std::vector<std::array<float, 3>> vertices;  // empty for lights and cameras
    std::vector<Face> faces;
  };
  enum Map { kTexture = 1, kBump, kReflection, kOpacity };
  struct Material {
    std::map<int, std::string> maps;  // file names by kind
    Color ambient{}, diffuse{}, specular{};
    int shininess = 0, transparency = 0;  // in percent
  };
  using FaceGroups = std::map<std::string, std::vector<uint16_t>>;  // material → indices of faces

  // Names are in the unknown code page of the author's system. Objects with the same name share their face groups.
  std::vector<Object> objects;
  std::map<std::string, Material> materials;
  std::map<std::string, FaceGroups> faceGroups;
  std::map<std::string, std::string> lastMaterials;  // object → material
  bool isCutOff = false;                             // the file is truncated
};

// Returns nothing if it isn't a 3DS file. Damaged or truncated parts are read up to the damage.
std::optional<Scene3ds> readScene3ds(std::string_view file);
