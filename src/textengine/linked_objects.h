// Chains of nodes, chains of blocks and the lines of a block are linked alike.
#pragma once

#include <cstdint>

template <class T> T* TeListFirst(T* object)
{
    while (object && object->prev)
        object = object->prev;
    return object;
}

template <class T> T* TeListLast(T* object)
{
    while (object && object->next)
        object = object->next;
    return object;
}

template <class T> T* TeListNth(T* first, int32_t n) // from 0; null where there is none
{
    if (n < 0) return nullptr;
    while (first && n-- > 0)
        first = first->next;
    return first;
}

// Puts the whole list that begins with `first` between an object and the one behind it.
template <class T> void TeInsertListAfter(T& object, T& first)
{
    T* last = TeListLast(&first);
    last->next = object.next;
    if (object.next) object.next->prev = last;
    object.next = &first;
    first.prev = &object;
}

template <class T> void TeUnlinkObject(T& object) // joins its neighbours
{
    if (object.prev) object.prev->next = object.next;
    if (object.next) object.next->prev = object.prev;
    object.next = object.prev = nullptr;
}
