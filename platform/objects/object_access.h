// Helpers for the files in this folder, which define how the properties of each class are read and written:
//
//   const Rows<OdDbLine> line{
//   {L"StartPoint", &OdDbLine::startPoint, &OdDbLine::setStartPoint},
//   {L"Length", [](const OdDbLine& line) { return line.startPoint().distanceTo(line.endPoint()); }},
//   };
//
// If a getter returns an empty std::optional, the row is hidden for that object.
#pragma once
#include <functional>
#include <optional>

#include "database/filer.h"
#include "database/object.h"
#include "objects/object_property.h"

// Must be called before the first lookup. `type` must have this row in resources/object-properties.tsv.
void addPropertyAccess(OdRxClass* (*type)(), const wchar_t* name, ObjectProperty::Access access);

// Additional choices for viewport scales, besides those in the drawing's scale list.
inline constexpr wchar_t scaledToFit[] = L"Scale to fit", scaledFreely[] = L"Custom";

// A point in the object's plane with these UCS coordinates; z is calculated. `before` is any point of the plane.
OdGePoint3d placeInPlane(double x, double y, const OdGePoint3d& before, const OdGeVector3d& normal);

template <class V>
struct IsOptional : std::false_type {};
template <class V>
struct IsOptional<std::optional<V>> : std::true_type {};

template <class V>
PropertyValue asProperty(const V& value) {
  if constexpr (std::is_same_v<V, OdGeVector3d>) {
    return value.asPoint();
  } else if constexpr (std::is_same_v<V, OdDbObjectId>) {
    return nameOfObject(value);
  } else if constexpr (std::is_enum_v<V> || (std::is_integral_v<V> && !std::is_same_v<V, bool>)) {
    return int(value);
  } else {
    return value;
  }
}

// Converts user input to the parameter type of a setter; nullopt if the types don't match.
template <class V>
std::optional<V> fromProperty(const PropertyValue& value) {
  if constexpr (std::is_same_v<V, PropertyValue>) {
    return value;
  } else if constexpr (std::is_same_v<V, OdGeVector3d>) {
    const auto* point = std::get_if<OdGePoint3d>(&value);
    return point ? std::optional(point->asVector()) : std::nullopt;
  } else if constexpr (std::is_enum_v<V> || (std::is_integral_v<V> && !std::is_same_v<V, bool>)) {
    const auto* number = std::get_if<int>(&value);
    return number ? std::optional(V(*number)) : std::nullopt;
  } else {
    const V* held = std::get_if<V>(&value);
    if constexpr (std::is_same_v<V, double>) {
      if (const int* whole = std::get_if<int>(&value)) return double(*whole);
    }
    return held ? std::optional(*held) : std::nullopt;
  }
}

template <class T>
struct Row {
  using Test = std::function<bool(const T&)>;

  template <class Get>
  Row(const wchar_t* name, Get get) : name(name) {
    access.isOptional = IsOptional<std::decay_t<std::invoke_result_t<Get, const T&>>>::value;
    access.get = [get](const OdDbObject& object, PropertyValue& value) {
      const auto read = std::invoke(get, static_cast<const T&>(object));
      if constexpr (IsOptional<std::decay_t<decltype(read)>>::value) {
        if (!read) return false;
        value = asProperty(*read);
      } else {
        value = asProperty(read);
      }
      return true;
    };
  }
  template <class Get, class Set>
  Row(const wchar_t* name, Get get, Set set, Test editable = {}) : Row(name, get) {
    using Read = std::decay_t<std::invoke_result_t<Get, const T&>>;
    access.set = [set](OdDbObject& object, const PropertyValue& value) {
      using Value = typename decltype([] {
        if constexpr (IsOptional<Read>::value) {
          return std::type_identity<typename Read::value_type>();
        } else {
          return std::type_identity<Read>();
        }
      }())::type;
      const std::optional<Value> wanted = fromProperty<Value>(value);
      if (!wanted) return eInvalidInput;
      T& changed = static_cast<T&>(object);
      if constexpr (std::is_same_v<std::invoke_result_t<Set, T&, const Value&>, OdResult>) {
        return std::invoke(set, changed, *wanted);
      } else {
        std::invoke(set, changed, *wanted);
        return eOk;
      }
    };
    if (editable) access.editable = [editable](const OdDbObject& o) { return editable(static_cast<const T&>(o)); };
  }
  // A row for a list of vertices.
  template <class Count, class Get, class Set>
  Row(const wchar_t* name, Count count, Get get, Set set, std::nullptr_t) : name(name) {
    access.vertexCount = [count](const OdDbObject& o) { return int(std::invoke(count, static_cast<const T&>(o))); };
    access.vertex = [get](const OdDbObject& o, int i) { return get(static_cast<const T&>(o), i); };
    access.setVertex = [set](OdDbObject& o, int i, const std::vector<double>& numbers) {
      return set(static_cast<T&>(o), i, numbers);
    };
  }

  const wchar_t* name;
  ObjectProperty::Access access;
};

template <class T>
struct Rows {
  Rows(std::initializer_list<Row<T>> rows) {
    for (const Row<T>& row : rows) addPropertyAccess(&T::desc, row.name, row.access);
  }
};
