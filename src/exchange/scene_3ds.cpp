#include "exchange/scene_3ds.h"

#include <cstring>

namespace {

enum Chunk : uint16_t {
  kMain = 0x4D4D,
  kEditor = 0x3D3D,
  kNamedObject = 0x4000,
  kMesh = 0x4100,
  kVertices = 0x4110,
  kFaces = 0x4120,
  kFaceMaterial = 0x4130,
  kMaterial = 0xAFFF,
  kMaterialName = 0xA000,
  kAmbient = 0xA010,
  kDiffuse = 0xA020,
  kSpecular = 0xA030,
  kShininess = 0xA040,
  kTransparency = 0xA050,
  kTextureMap = 0xA200,
  kOpacityMap = 0xA210,
  kReflectionMap = 0xA220,
  kBumpMap = 0xA230,
  kMapFile = 0xA300,
  kColor = 0x0011,
  kPercent = 0x0030,
};

// Reads the data of one chunk. Reading beyond its end returns zeros.
class Bytes {
 public:
  explicit Bytes(std::string_view bytes) : left_(bytes) {}
  bool isEmpty() const { return left_.empty(); }
  size_t size() const { return left_.size(); }

  template <class T>
  T take() {
    T value{};
    if (left_.size() < sizeof value) {
      left_ = {};
      return value;
    }
    std::memcpy(&value, left_.data(), sizeof value);
    left_.remove_prefix(sizeof value);
    return value;
  }
  std::string takeName() {
    const size_t end = std::min(left_.find('\0'), left_.size());
    const std::string name(left_.substr(0, end));
    left_.remove_prefix(std::min(end + 1, left_.size()));
    return name;
  }
  // Reads a count and limits it to the number of records that fit into the remaining bytes.
  size_t takeCount(size_t recordSize) { return std::min<size_t>(take<uint16_t>(), left_.size() / recordSize); }

  // visit(uint16_t id, Bytes content) is called for each chunk. Returns false if the last one is truncated.
  template <class Visit>
  bool forEachChunk(Visit visit) {
    constexpr size_t header = 6;
    while (left_.size() >= header) {
      const auto id = take<uint16_t>();
      const size_t length = take<uint32_t>();
      if (length < header) return false;
      const bool isWhole = length - header <= left_.size();
      const size_t size = std::min(length - header, left_.size());
      visit(id, Bytes(left_.substr(0, size)));
      left_.remove_prefix(size);
      if (!isWhole) return false;
    }
    return true;
  }

 private:
  std::string_view left_;
};

class SceneReader {
 public:
  explicit SceneReader(Scene3ds& scene) : scene_(scene) {}
  void readEditor(Bytes editor);

 private:
  void readObject(Bytes object);
  void readFaces(Scene3ds::Object& object, Bytes faces);
  void readMaterial(Bytes material);

  Scene3ds& scene_;
};

void SceneReader::readEditor(Bytes editor) {
  editor.forEachChunk([this](uint16_t id, Bytes part) {
    if (id == kNamedObject) readObject(part);
    if (id == kMaterial) readMaterial(part);
  });
}

void SceneReader::readObject(Bytes bytes) {
  Scene3ds::Object object;
  object.name = bytes.takeName();
  bytes.forEachChunk([&](uint16_t id, Bytes mesh) {
    if (id != kMesh) return;
    mesh.forEachChunk([&](uint16_t kind, Bytes part) {
      if (kind == kFaces) readFaces(object, part);
      if (kind != kVertices) return;
      for (size_t left = part.takeCount(12); left > 0; --left)
        object.vertices.push_back(part.take<std::array<float, 3>>());
    });
  });
  scene_.objects.push_back(std::move(object));
}

void SceneReader::readFaces(Scene3ds::Object& object, Bytes bytes) {
  for (size_t left = bytes.takeCount(8); left > 0; --left) {
    const auto [a, b, c, flags] = bytes.take<std::array<uint16_t, 4>>();
    object.faces.push_back({a, b, c, (flags & 4) != 0, (flags & 2) != 0, (flags & 1) != 0});
  }
  std::string last;
  bool found = false;
  bytes.forEachChunk([&](uint16_t id, Bytes group) {
    if (id != kFaceMaterial) return;
    const std::string material = group.takeName();
    const size_t count = group.takeCount(2);
    if (!count) return;
    std::vector<uint16_t>& faces = scene_.faceGroups[object.name][material];
    for (size_t i = 0; i < count; ++i) faces.push_back(group.take<uint16_t>());
    last = material;
    found = true;
  });
  if (found) scene_.lastMaterials.emplace(object.name, last);
}

// A material starts with its name; data before the first name is ignored.
void SceneReader::readMaterial(Bytes bytes) {
  Scene3ds::Material* material = nullptr;
  bytes.forEachChunk([&](uint16_t id, Bytes part) {
    if (id == kMaterialName) material = &scene_.materials[part.takeName()];
    if (!material) return;
    const auto readColor = [&](Scene3ds::Color& color) {
      part.forEachChunk([&](uint16_t kind, Bytes value) {
        if (kind == kColor) color = value.take<Scene3ds::Color>();
      });
    };
    const auto readPercent = [&](int& percent) {
      part.forEachChunk([&](uint16_t kind, Bytes value) {
        if (kind == kPercent) percent = value.take<uint16_t>();
      });
    };
    const auto readMap = [&](Scene3ds::Map map) {
      part.forEachChunk([&](uint16_t kind, Bytes value) {
        if (kind == kMapFile) material->maps.emplace(map, value.takeName());
      });
    };
    switch (id) {
      case kAmbient:
        return readColor(material->ambient);
      case kDiffuse:
        return readColor(material->diffuse);
      case kSpecular:
        return readColor(material->specular);
      case kShininess:
        return readPercent(material->shininess);
      case kTransparency:
        return readPercent(material->transparency);
      case kTextureMap:
        return readMap(Scene3ds::kTexture);
      case kOpacityMap:
        return readMap(Scene3ds::kOpacity);
      case kReflectionMap:
        return readMap(Scene3ds::kReflection);
      case kBumpMap:
        return readMap(Scene3ds::kBump);
    }
  });
}

}  // namespace

std::optional<Scene3ds> readScene3ds(std::string_view file) {
  Bytes bytes(file);
  if (bytes.take<uint16_t>() != kMain) return {};
  bytes.take<uint32_t>();  // length of the main chunk, which contains the rest of the file
  Scene3ds scene;
  SceneReader reader(scene);
  scene.isCutOff = !bytes.forEachChunk([&](uint16_t id, Bytes part) {
    if (id == kEditor) reader.readEditor(part);
  });
  return scene;
}
