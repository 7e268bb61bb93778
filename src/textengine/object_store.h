// Owns objects that link to each other by plain pointers. An object keeps its address until it is
// freed, and what nobody freed goes with the store.
#pragma once

#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

template <class T> class CObjectStore
{
public:
    template <class... ARGUMENTS> T& Make(ARGUMENTS&&... arguments)
    {
        objects.push_back(std::make_unique<T>(std::forward<ARGUMENTS>(arguments)...));
        objects.back()->storeIndex = objects.size() - 1;
        return *objects.back();
    }

    void Free(T& object)
    {
        const size_t index = object.storeIndex;
        objects.back()->storeIndex = index;
        std::swap(objects[index], objects.back());
        objects.pop_back();
    }

    void Clear() { objects.clear(); }

    // Whether the address is that of a living object; it may be one that was freed long ago.
    bool Holds(const T* address) const
    {
        for (const auto& object : objects) {
            if (object.get() == address) return true;
        }
        return false;
    }

    size_t Count() const { return objects.size(); }
    const std::vector<std::unique_ptr<T>>& All() const { return objects; } // in no certain order

private:
    std::vector<std::unique_ptr<T>> objects;
};
