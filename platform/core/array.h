// A vector with checked indices: an index out of range throws OdError(eInvalidIndex).
#pragma once
#include <algorithm>
#include <vector>

#include "core/result.h"

template <class T>
class OdArray : public std::vector<T> {
  using Base = std::vector<T>;

 public:
  using Base::Base;
  OdArray() = default;
  OdArray(const Base& items) : Base(items) {}
  OdArray(Base&& items) : Base(std::move(items)) {}

  typename Base::reference operator[](size_t i) {
    check(i);
    return Base::operator[](i);
  }
  typename Base::const_reference operator[](size_t i) const {
    check(i);
    return Base::operator[](i);
  }
  typename Base::reference first() { return (*this)[0]; }
  typename Base::const_reference first() const { return (*this)[0]; }
  typename Base::reference last() { return (*this)[Base::size() - 1]; }
  typename Base::const_reference last() const { return (*this)[Base::size() - 1]; }

  int length() const { return int(Base::size()); }
  bool isEmpty() const { return Base::empty(); }
  void append(const T& item) { Base::push_back(item); }
  void append(T&& item) { Base::push_back(std::move(item)); }
  void append(const OdArray& items) { Base::insert(Base::end(), items.begin(), items.end()); }
  void insertAt(size_t i, T item) {
    if (i > Base::size()) throw OdError(eInvalidIndex);
    Base::insert(Base::begin() + i, std::move(item));
  }
  void removeAt(size_t i) {
    check(i);
    Base::erase(Base::begin() + i);
  }
  // Index of the first equal item, or -1.
  int find(const T& item) const {
    auto at = std::find(Base::begin(), Base::end(), item);
    return at == Base::end() ? -1 : int(at - Base::begin());
  }
  bool contains(const T& item) const { return find(item) >= 0; }
  bool remove(const T& item) {
    int i = find(item);
    if (i >= 0) removeAt(i);
    return i >= 0;
  }
  void reverse() { std::reverse(Base::begin(), Base::end()); }

 private:
  void check(size_t i) const {
    if (i >= Base::size()) throw OdError(eInvalidIndex);
  }
};
