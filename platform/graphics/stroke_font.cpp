// The built-in fallback font. It replaces missing fonts, so that text has the same length on every machine.
#include <charconv>

#include "graphics/font.h"
#include "graphics/truetype.h"

namespace {

// Grid units: capital letters are 12 high, small ones 8. Strokes are separated by ";", points by spaces.
// "@x,y,rx,ry,from,to" is an elliptical arc with angles in degrees.
struct Drawing {
  char32_t letter;
  // Of the ink alone, in grid units; glyphOf() adds the space on both sides. It is 0 for a single
  // vertical line such as 'I'.
  double width;
  // Straight lines join the points of a stroke, and also an arc with the points beside it, as in
  // '2', whose arc continues to 0,0. An arc whose `from` is greater than its `to` runs clockwise.
  // Angles may pass 360, so that a circle can start anywhere. Empty for spaces.
  const char* strokes;
};

// The first glyph stored for a letter counts, since emplace() doesn't replace it, so an entry here
// takes precedence over the same letter in a later table.
constexpr Drawing drawings[] = {
    {' ', 3.5, ""},
    {'!', 0.6, "0.3,12 0.3,3.5;0,0 0.6,0 0.6,0.6 0,0.6 0,0"},
    {'"', 2.5, "0,12 0,8.5;2.5,12 2.5,8.5"},
    {'#', 9, "2,0 3.5,12;5.5,0 7,12;0,4 8.5,4;0.5,8 9,8"},
    {'$', 8, "@4,9,3.75,3,30,270 @4,3,4,3,90,-150;4,-1.5 4,13.5"},
    {'%', 9, "0,0 9,12;@2,10,2,2,0,360;@7,2,2,2,0,360"},
    {'&', 9, "9,0 @4,9.8,2.2,2.2,225,-45 @3.4,3.1,3.4,3.1,125,320 9,5.5"},
    {'\'', 0, "0,12 0,8.5"},
    {'(', 2.4, "@4,5,4,8.5,125,235"},
    {')', 2.4, "@-1.6,5,4,8.5,55,-55"},
    {'*', 5, "2.5,11.5 2.5,6;0.1,10.1 4.9,7.4;0.1,7.4 4.9,10.1"},
    {'+', 7.5, "3.75,1.25 3.75,8.75;0,5 7.5,5"},
    {',', 0.9, "0.9,0.8 0.9,0 0,-2.2"},
    {'-', 5, "0,5 5,5"},
    {'.', 0.6, "0,0 0.6,0 0.6,0.6 0,0.6 0,0"},
    {'/', 6, "0,-1 6,12.5"},
    {'0', 7.5, "@3.75,6,3.75,6,90,450"},
    {'1', 7.5, "1.5,9.5 4.25,12 4.25,0"},
    {'2', 7.5, "@3.75,8.5,3.6,3.5,170,-35 0,0 7.5,0"},
    {'3', 7.5, "@3.6,9.1,3.3,2.9,150,-90 @3.6,3.1,3.9,3.1,90,-150"},
    {'4', 7.5, "5.75,0 5.75,12 0,3.75 7.5,3.75"},
    {'5', 7.5, "6.75,12 1,12 0.6,6.4 @3.6,3.9,3.9,3.9,140,-150"},
    {'6', 7.5, "@4.2,3.75,4.2,8.25,65,180 @3.75,3.75,3.75,3.75,180,540"},
    {'7', 7.5, "0,12 7.5,12 2.5,0"},
    {'8', 7.5, "@3.75,9.1,3.1,2.9,-90,270;@3.75,3.1,3.75,3.1,90,450"},
    {'9', 7.5, "@3.3,8.25,4.2,8.25,245,360 @3.75,8.25,3.75,3.75,0,360"},
    {':', 0.6, "0,0 0.6,0 0.6,0.6 0,0.6 0,0;0,6.8 0.6,6.8 0.6,7.4 0,7.4 0,6.8"},
    {';', 0.9, "0.9,0.8 0.9,0 0,-2.2;0.3,6.8 0.9,6.8 0.9,7.4 0.3,7.4 0.3,6.8"},
    {'<', 7, "7,9.5 0,5 7,0.5"},
    {'=', 7.5, "0,3.5 7.5,3.5;0,6.5 7.5,6.5"},
    {'>', 7, "0,9.5 7,5 0,0.5"},
    {'?', 6, "@3,9,3,3,165,-60 3,5.5 3,3.5;2.7,0 3.3,0 3.3,0.6 2.7,0.6 2.7,0"},
    {'@', 10, "7.2,7.5 7.2,4 @8.6,4,1.4,1.4,180,360 @5,5,5,6,0,310;@5,5,2.2,2.5,0,360"},
    {'A', 8, "0,0 4,12 8,0;1.5,4.5 6.5,4.5"},
    {'B', 8, "0,6.5 4.5,6.5 @4.5,9.25,2.75,2.75,-90,90 0,12 0,0 4.75,0 @4.75,3.25,3.25,3.25,-90,90 4.5,6.5"},
    {'C', 8.3, "@4.5,6,4.5,6,45,315"},
    {'D', 8.5, "0,0 0,12 3,12 @3,6,5.5,6,90,-90 0,0"},
    {'E', 7, "7,12 0,12 0,0 7,0;0,6.5 5.5,6.5"},
    {'F', 7, "7,12 0,12 0,0;0,6.5 5.5,6.5"},
    {'G', 9, "@4.5,6,4.5,6,45,355 5.25,5.5"},
    {'H', 8, "0,0 0,12;8,0 8,12;0,6.5 8,6.5"},
    {'I', 0, "0,0 0,12"},
    {'J', 5, "5,12 5,3 @2.5,3,2.5,3,0,-170"},
    {'K', 8, "0,0 0,12;8,12 0,4.5;3,7.3 8,0"},
    {'L', 6.5, "0,12 0,0 6.5,0"},
    {'M', 9, "0,0 0,12 4.5,4 9,12 9,0"},
    {'N', 8, "0,0 0,12 8,0 8,12"},
    {'O', 9, "@4.5,6,4.5,6,0,360"},
    {'P', 8, "0,0 0,12 4.75,12 @4.75,8.75,3.25,3.25,90,-90 0,5.5"},
    {'Q', 9, "@4.5,6,4.5,6,0,360;5.5,3 9,-1"},
    {'R', 8, "0,0 0,12 4.75,12 @4.75,8.75,3.25,3.25,90,-90 0,5.5;4.5,5.5 8,0"},
    {'S', 8, "@4,9,3.75,3,30,270 @4,3,4,3,90,-150"},
    {'T', 8, "4,0 4,12;0,12 8,12"},
    {'U', 8, "0,12 0,4 @4,4,4,4,180,360 8,12"},
    {'V', 8, "0,12 4,0 8,12"},
    {'W', 11, "0,12 2.75,0 5.5,12 8.25,0 11,12"},
    {'X', 8, "0,0 8,12;0,12 8,0"},
    {'Y', 8, "0,12 4,6 8,12;4,6 4,0"},
    {'Z', 8, "0,12 8,12 0,0 8,0"},
    {'[', 2.5, "2.5,13 0,13 0,-2 2.5,-2"},
    {'\\', 6, "0,12.5 6,-1"},
    {']', 2.5, "0,13 2.5,13 2.5,-2 0,-2"},
    {'^', 6, "0,8 3,12 6,8"},
    {'_', 8, "0,-2 8,-2"},
    {'`', 2, "0,12 2,10"},
    {'a', 7, "@3.5,4,3.5,4,0,360;7,8 7,0"},
    {'b', 7, "0,12 0,0;@3.5,4,3.5,4,0,360"},
    {'c', 6.3, "@3.5,4,3.5,4,45,315"},
    {'d', 7, "7,12 7,0;@3.5,4,3.5,4,0,360"},
    {'e', 7, "0,4 7,4 @3.5,4,3.5,4,0,315"},
    {'f', 4.5, "@4,9.5,2.25,2.5,75,180 1.75,0;0,8 4,8"},
    {'g', 7, "7,8 7,-0.5 @3.5,-0.5,3.5,3.5,0,-150;@3.5,4,3.5,4,0,360"},
    {'h', 6.5, "0,12 0,0;0,5 @3.25,5,3.25,3,180,0 6.5,0"},
    {'i', 0.6, "0.3,0 0.3,8;0,10.6 0.6,10.6 0.6,11.2 0,11.2 0,10.6"},
    {'j', 2, "1.7,8 1.7,-2 @-0.3,-2,2,2,0,-80;1.4,10.6 2,10.6 2,11.2 1.4,11.2 1.4,10.6"},
    {'k', 6, "0,0 0,12;6,8 0,3;2.4,5 6,0"},
    {'l', 0, "0,0 0,12"},
    {'m', 10, "0,8 0,0;0,5.5 @2.5,5.5,2.5,2.5,180,0 5,0;5,5.5 @7.5,5.5,2.5,2.5,180,0 10,0"},
    {'n', 6.5, "0,8 0,0;0,5 @3.25,5,3.25,3,180,0 6.5,0"},
    {'o', 7, "@3.5,4,3.5,4,0,360"},
    {'p', 7, "0,8 0,-4;@3.5,4,3.5,4,0,360"},
    {'q', 7, "7,8 7,-4;@3.5,4,3.5,4,0,360"},
    {'r', 4.2, "0,8 0,0;0,5 @3,5,3,3,180,65"},
    {'s', 6, "@3,6,2.8,2,30,270 @3,2,3,2,90,-150"},
    {'t', 4.5, "1.75,11.5 1.75,2 @3.75,2,2,2,180,290;0,8 4,8"},
    {'u', 6.5, "0,8 0,3 @3.25,3,3.25,3,180,360;6.5,8 6.5,0"},
    {'v', 6, "0,8 3,0 6,8"},
    {'w', 9, "0,8 2.25,0 4.5,8 6.75,0 9,8"},
    {'x', 6, "0,0 6,8;0,8 6,0"},
    {'y', 6.5, "0,8 3.25,0;6.5,8 1.6,-4"},
    {'z', 6, "0,8 6,8 0,0 6,0"},
    {'{', 3, "3,13 1.5,12 1.5,6.5 0,5.5 1.5,4.5 1.5,-1 3,-2"},
    {'|', 0, "0,-2 0,13"},
    {'}', 3, "0,13 1.5,12 1.5,6.5 3,5.5 1.5,4.5 1.5,-1 0,-2"},
    {'~', 8, "@2,5,2,1.5,180,0 @6,5,2,1.5,180,360"},
    {0xA0, 3.5, ""},
    {0xB0, 3.5, "@1.75,10.25,1.75,1.75,0,360"},
    {0xB1, 7.5, "3.75,2.5 3.75,10;0,6.25 7.5,6.25;0,0 7.5,0"},
    {0xB2, 4, "@1.9,10.4,1.8,1.6,170,-35 0,6.5 3.8,6.5"},
    {0xB3, 4, "@1.8,10.75,1.65,1.25,150,-90 @1.8,8,1.95,1.5,90,-150"},
    {0xB5, 6.5, "0,8 0,-4;0,3 @3.25,3,3.25,3,180,360;6.5,8 6.5,0"},
    {0xB7, 0.6, "0,4.7 0.6,4.7 0.6,5.3 0,5.3 0,4.7"},
    {0xD7, 6, "0,2 6,8;0,8 6,2"},
    {0xD8, 8.5, "@4.25,6,4.25,4.25,0,360;0.5,0.5 8,11.5"},
    {0x394, 8, "0,0 4,12 8,0 0,0"},
    {0x3A9, 9, "0,0 3,0 @4.5,7,4.5,5,250,-70 6,0 9,0"},
    {0x2205, 8.5, "@4.25,6,4.25,4.25,0,360;0.5,0.5 8,11.5"},
    {0x2300, 8.5, "@4.25,6,4.25,4.25,0,360;0.5,0.5 8,11.5"},
    {0x2312, 9, "@4.5,4.5,4.5,4.5,180,0"},
    {0x2260, 7.5, "0,3.5 7.5,3.5;0,6.5 7.5,6.5;1.5,1 6,9"},
    {0x2264, 7, "7,11 0,6.75 7,2.5;0,0 7,0"},
    {0x2265, 7, "0,11 7,6.75 0,2.5;0,0 7,0"},
    // Further Latin letters and symbols.
    {0xA1, 0.6, "0.3,-4 0.3,4.5;0,8 0.6,8 0.6,7.4 0,7.4 0,8"},
    {0xA3, 7, "6.8,10 @4.7,9.2,2.1,2.8,25,180 2.6,2 0.5,0 7,0;0.8,6 5.5,6"},
    {0xA5, 8, "0,12 4,6 8,12;4,6 4,0;1,5 7,5;1,3 7,3"},
    {0xA7, 5.5, "@2.75,10.2,2.2,1.8,20,270 @2.75,6,2.6,2.4,90,270;@2.75,6,2.6,2.4,90,-90 @2.75,1.8,2.2,1.8,90,-160"},
    {0xA9, 11, "@5.5,6,5.5,5.5,0,360;@5.5,6,2.8,3,45,315"},
    {0xAB, 6, "3,7.5 0,4.5 3,1.5;6,7.5 3,4.5 6,1.5"},
    {0xAE, 11, "@5.5,6,5.5,5.5,0,360;4,3 4,9 6,9 @6,7.6,1.4,1.4,90,-90 4,6.2;6,6.2 7.4,3"},
    {0xB9, 2.5, "0,10.6 1.4,12 1.4,6.5"},
    {0xBB, 6, "0,7.5 3,4.5 0,1.5;3,7.5 6,4.5 3,1.5"},
    {0xBC, 10, "0.6,10.8 1.8,12 1.8,6.6;1,0 8.5,12;8.8,0 8.8,5.4 6.2,1.6 9.9,1.6"},
    {0xBD, 10, "0.6,10.8 1.8,12 1.8,6.6;1,0 8.5,12;@8,4,1.7,1.5,170,-35 6.2,0 9.9,0"},
    {0xBE, 10, "@1.6,10.9,1.5,1.1,150,-90 @1.6,8.2,1.7,1.6,90,-150;1,0 8.5,12;8.8,0 8.8,5.4 6.2,1.6 9.9,1.6"},
    {0xBF, 6, "@3,-1,3,3,345,120 3,2.5 3,4.5;3.3,8 2.7,8 2.7,7.4 3.3,7.4 3.3,8"},
    {0xC6, 12, "0,0 5.5,12 12,12;2,4.5 6.5,4.5;6.5,12 6.5,0 12,0;6.5,6.5 11,6.5"},
    {0xDE, 7.5, "0,0 0,12;0,9.5 4.5,9.5 @4.5,6.5,3,3,90,-90 0,3.5"},
    {0xDF, 6.5, "0,0 0,9.2 @2.8,9.2,2.8,2.8,180,-40 2.8,6.8 @3.1,3.4,3.4,3.4,90,-110"},
    {0xE6, 11.5, "@3,4,3,4,0,360;6,8 6,0;6,4 11.5,4 @8.75,4,2.75,4,0,315"},
    {0xF0, 7, "@3.5,3.7,3.5,3.7,0,360;7,4 @2,4,5,7,0,75;2.2,8.8 6,11"},
    {0xF7, 7.5, "0,5 7.5,5;3.45,7.7 4.05,7.7 4.05,8.3 3.45,8.3 3.45,7.7;3.45,1.7 4.05,1.7 4.05,2.3 3.45,2.3 3.45,1.7"},
    {0xFE, 7, "0,12 0,-4;@3.5,4,3.5,4,0,360"},
    {0x131, 0.6, "0.3,0 0.3,8"},
    {0x152, 13, "@4.2,6,4.2,6,0,360;13,12 8.4,12 8.4,0 13,0;8.4,6.5 12,6.5"},
    {0x153, 12.5, "@3.25,4,3.25,4,0,360;6.5,4 12.5,4 @9.5,4,3,4,0,315"},
    {0x2013, 6, "0,5 6,5"},
    {0x2014, 11, "0,5 11,5"},
    {0x2018, 0.9, "0,9.4 0,10.2 0.9,12"},
    {0x2019, 0.9, "0.9,12 0.9,11.2 0,9.4"},
    {0x201A, 0.9, "0.9,0.8 0.9,0 0,-2.2"},
    {0x201C, 2.9, "0,9.4 0,10.2 0.9,12;2,9.4 2,10.2 2.9,12"},
    {0x201D, 2.9, "0.9,12 0.9,11.2 0,9.4;2.9,12 2.9,11.2 2,9.4"},
    {0x201E, 2.9, "0.9,0.8 0.9,0 0,-2.2;2.9,0.8 2.9,0 2,-2.2"},
    {0x2026, 8, "0,0 0.6,0 0.6,0.6 0,0.6 0,0;3.7,0 4.3,0 4.3,0.6 3.7,0.6 3.7,0;7.4,0 8,0 8,0.6 7.4,0.6 7.4,0"},
    {0x20AC, 8.5, "@5,6,3.7,6,50,310;0,7 6.5,7;0,5 6.5,5"},
    {0x2122, 9.5, "2,12 2,7;0,12 4,12;5,7 5,12 7.25,9 9.5,12 9.5,7"},
    {0x2192, 10, "0,5 10,5;7.5,7.5 10,5 7.5,2.5"},
    {0x221A, 9, "0,6 1.5,6.5 4,0 7,12 9,12"},
    {0x221E, 10, "@2.5,5,2.5,2.2,0,360;@7.5,5,2.5,2.2,0,360"},
    {0x2220, 9, "8,9 0,0 9,0"},
    {0x2225, 3, "0,0 0,12;3,0 3,12"},
    {0x22A5, 9, "0,0 9,0;4.5,0 4.5,10"},
    {0x2248, 8, "@2,6.5,2,1.2,180,0 @6,6.5,2,1.2,180,360;@2,3.5,2,1.2,180,0 @6,3.5,2,1.2,180,360"},
    // Greek letters that differ from Latin ones.
    {0x393, 7, "0,0 0,12 7,12"},
    {0x398, 9, "@4.5,6,4.5,6,0,360;2,6 7,6"},
    {0x39B, 8, "0,0 4,12 8,0"},
    {0x39E, 7.5, "0,12 7.5,12;1,6.3 6.5,6.3;0,0 7.5,0"},
    {0x3A0, 8, "0,0 0,12 8,12 8,0"},
    {0x3A3, 7.5, "7.5,12 0,12 4.5,6 0,0 7.5,0"},
    {0x3A6, 9, "@4.5,6,4.5,3.8,0,360;4.5,-0.5 4.5,12.5"},
    {0x3A8, 9, "0,12 0,8.5 @4.5,8.5,4.5,4,180,360 9,12;4.5,0 4.5,12"},
    {0x3B1, 7.5, "7.5,8 6.4,4 @3.2,4,3.2,4,0,360 7.5,0"},
    {0x3B2, 6.5, "0,-4 0,9.2 @2.8,9.2,2.8,2.8,180,-60 2.4,6.8 @3,3.4,3.4,3.4,90,-170"},
    {0x3B3, 7, "0,8 3.5,0 7,8;3.5,0 3.5,-4"},
    {0x3B4, 6.5, "@3.25,3.5,3.25,3.5,0,360;5.5,11.5 2,11.5 1.8,9.8 5.8,5.5"},
    {0x3B5, 5.5, "@3,6,2.6,2,40,270 @3,2,3,2,90,320"},
    {0x3B6, 5, "0.8,12 5,12 0.5,4 0.5,1.5 4,0 4,-2 2,-3"},
    {0x3B7, 6.5, "0,8 0,0;0,5 @3.25,5,3.25,3,180,0 6.5,-4"},
    {0x3B8, 6, "@3,6,3,6,0,360;0,6 6,6"},
    {0x3B9, 1.5, "0,8 0,1.2 1.5,0"},
    {0x3BA, 6, "0,8 0,0;6,8 0,3.5;2.4,5 6,0"},
    {0x3BB, 7, "0.5,12 1.8,12 7,0;3.6,7.8 0,0"},
    {0x3BC, 6.5, "0,8 0,-4;0,3 @3.25,3,3.25,3,180,360;6.5,8 6.5,0"},
    {0x3BD, 6, "0,8 3,0 6,8"},
    {0x3BE, 5.5, "0.8,12 5,12;5,12 1,9.8 1,8.5 4.4,7.3;4.4,7.3 0.4,5 0.4,2.5 4.5,0 4.5,-2 2.5,-3"},
    {0x3C0, 7.5, "0,8 7.5,8;2,8 2,0;5.6,8 5.6,1 6.8,0"},
    {0x3C1, 7, "0,-4 0,4 @3.5,4,3.5,4,180,-180"},
    {0x3C2, 5.5, "@3.2,5,3.2,3,40,200 0.5,2 4.5,-0.5 4,-2.5 2.5,-3"},
    {0x3C3, 7.5, "7.5,8 3.5,8 @3.5,4,3.5,4,90,450"},
    {0x3C4, 6, "0,8 6,8;3,8 3,1.2 4.4,0"},
    {0x3C5, 6.5, "0,8 0,3 @3.25,3,3.25,3,180,360 6.5,8"},
    {0x3C6, 8, "@4,4,4,4,0,360;4,10.5 4,-3.5"},
    {0x3C7, 6.5, "0,8 6.5,-3.5;6.5,8 0,-3.5"},
    {0x3C8, 8, "0,8 0,4 @4,4,4,4,180,360 8,8;4,10.5 4,-3.5"},
    {0x3C9, 9, "1,8 @2.25,2.5,2.25,2.5,150,360 4.5,5;4.5,2.5 @6.75,2.5,2.25,2.5,180,390 8,8"},
    // Cyrillic letters that differ from Latin ones.
    {0x404, 8.3, "@4.5,6,4.5,6,45,315;0,6 5.8,6"},
    {0x411, 8, "7,12 0,12 0,0 4.75,0 @4.75,3.4,3.25,3.4,-90,90 0,6.8"},
    {0x414, 9, "0,-2.5 0,0 9,0 9,-2.5;1.2,0 3,12 7.8,12 7.8,0"},
    {0x416, 11, "5.5,0 5.5,12;0,12 5.5,6 11,12;0,0 5.5,6 11,0"},
    {0x417, 7.5, "@3.6,9.1,3.3,2.9,150,-90 @3.6,3.1,3.9,3.1,90,-150"},
    {0x418, 8, "0,12 0,0 8,12 8,0"},
    {0x41B, 8, "0,0 1.2,0.8 2.5,12 8,12 8,0"},
    {0x423, 8, "0,12 4,4.5;8,12 3,1 0.8,0"},
    {0x426, 9, "0,12 0,0 9,0 9,-2.5;7.8,12 7.8,0"},
    {0x427, 7.5, "0,12 0,8.5 @3.5,8.5,3.5,3,180,270 7.5,5.5;7.5,12 7.5,0"},
    {0x428, 11, "0,12 0,0 11,0 11,12;5.5,12 5.5,0"},
    {0x429, 12, "0,12 0,0 12,0 12,-2.5;5.4,12 5.4,0;10.8,12 10.8,0"},
    {0x42A, 9.5, "0,12 2,12 2,0 6,0 @6,3.3,3.3,3.3,-90,90 2,6.6"},
    {0x42B, 10, "0,12 0,0 3.5,0 @3.5,3.3,3.3,3.3,-90,90 0,6.6;10,12 10,0"},
    {0x42C, 8, "0,12 0,0 4.75,0 @4.75,3.3,3.25,3.3,-90,90 0,6.6"},
    {0x42D, 8.3, "@3.8,6,4.5,6,135,-135;2.5,6 8.3,6"},
    {0x42E, 12, "0,0 0,12;0,6 3,6;@7.5,6,4.5,6,0,360"},
    {0x42F, 8, "8,0 8,12 3.25,12 @3.25,8.75,3.25,3.25,90,270 8,5.5;3.5,5.5 0,0"},
    {0x431, 7, "6.3,12.5 3,11.3 0.3,7.5 0,4 @3.5,4,3.5,4,180,540"},
    {0x490, 7, "0,0 0,12 7,12 7,14"},
};

// Pairs of a letter and the one that it looks like; smallCapitals are pairs of a small letter and its capital.
constexpr char32_t alike[] =
    U"ΑAΒBΕEΖZΗHΙIΚKΜMΝNΟOΡPΤTΥYΧXοo"
    U"АAВBЕEКKМMНHОOРPСCТTХXІIЈJЅSГΓПΠФΦаaеeоoрpсcхxуyіiјjѕsфφ";
// Drawn at 2/3 of the capital's size, which turns its 12 units into the 8 of small letters. Some
// capitals, such as В, К and М, exist only through `alike`.
constexpr char32_t smallCapitals[] = U"вВгГдДжЖзЗиИкКлЛмМнНпПтТцЦчЧшШщЩъЪыЫьЬэЭюЮяЯєЄґҐ";

// Pairs of superscript or subscript characters and their normal form.
constexpr char32_t raised[] = U"⁰0⁴4⁵5⁶6⁷7⁸8⁹9ⁿn", lowered[] = U"₀0₁1₂2₃3₄4₅5₆6₇7₈8₉9";

// Symbols of geometric tolerances, by their letter in the "gdt" font.
constexpr Drawing toleranceSigns[] = {
    {'a', 12, "12,1 0,1 11,10"},
    {'b', 12, "6,12 6,0;0,0 12,0"},
    {'c', 12, "0,2 8,2 12,10 4,10 0,2"},
    {'d', 12, "0,3 12,3 @6,3,6,6,0,180"},
    {'e', 12, "@6,6,5,5,0,360"},
    {'f', 12, "1,0 6,12;6,0 11,12"},
    {'g', 12, "@6,6,3.2,3.2,0,360;0.8,2.4 5.4,12.3;6.6,-0.3 11.2,9.6"},
    {'h', 12, "1,0 10.5,11.5;6.6,9.8 10.5,11.5 9.5,7.3"},
    {'i', 12, "0,6 12,6;2.5,9.5 9.5,9.5;2.5,2.5 9.5,2.5"},
    {'j', 12, "@6,6,4,4,0,360;6,0 6,12;0,6 12,6"},
    {'k', 12, "@6,3,6,6,0,180"},
    {'l', 12, "@6,6,6,6,0,360;4.4,9.2 4.4,2.8 8,2.8"},
    {'m', 12, "@6,6,6,6,0,360;3,3 3,9 6,5 9,9 9,3"},
    {'n', 11, "@5.5,6,4.5,4.5,0,360;1.5,-0.5 9.5,12.5"},
    {'p', 12, "@6,6,6,6,0,360;4.4,2.4 4.4,9.4 6.6,9.4 @6.6,7.6,1.8,1.8,90,-90 4.4,5.8"},
    {'r', 12, "@6,6,5.5,5.5,0,360;@6,6,3,3,0,360"},
    {'s', 12, "@6,6,6,6,0,360;@6,7.6,2.1,1.6,30,270 @6,4.4,2.1,1.6,90,-150"},
    {'t', 14, "0,0 6,0;0,0 6.5,11;2.9,8.8 6.5,11 6.1,7;6,0 12.5,11;8.9,8.8 12.5,11 12.1,7"},
    {'u', 12, "0,6 12,6"},
};

// Accents for small and capital letters, such as à á â ã ä å.
struct Accented {
  // One character per letter of plainLetters, in the same order, with a space where there is
  // nothing to draw. Each row needs all 14, since the constructor reads the one at index 12, that
  // of 'C', to tell the cedilla from accents above the letter.
  const char32_t* letters;
  const char* strokes;  // for a letter of height 8, centred at x = 0
};
// A letter added here needs another character in every row of `accents`, and 'C' must stay at
// index 12.
constexpr char32_t plainLetters[] = U"AEIOUaeiouNnCc";
constexpr Accented accents[] = {
    {U"ÀÈÌÒÙàèìòù    ", "-1.5,12 0.5,9.7"},
    {U"ÁÉÍÓÚáéíóú    ", "1.5,12 -0.5,9.7"},
    {U"ÂÊÎÔÛâêîôû    ", "-2,9.7 0,12 2,9.7"},
    {U"Ã  Õ ã  õ Ññ  ", "@-1.2,10.5,1.2,1,180,0 @1.2,10.5,1.2,1,180,360"},
    {U"ÄËÏÖÜäëïöü    ", "-2,10.2 -1.4,10.2 -1.4,10.8 -2,10.8 -2,10.2;2,10.2 1.4,10.2 1.4,10.8 2,10.8 2,10.2"},
    {U"Å    å        ", "@0,10.9,1.3,1.3,0,360"},
    {U"            Çç", "0,0 0,-1.2 1,-2 0,-3 -1,-3"},
};

// Other accented letters, as pairs of letter and base letter. Accents are drawn for letters of height 8, centred.
struct Marked {
  // Centred on the base letter's advance, so a mark beside a letter depends on that letter's
  // width. 'd' is 7 wide with its stem at 3.5 from the centre, and the mark of ď stands right of
  // it, from 4.4 to 4.9.
  const char* strokes;
  bool isAbove;  // placed higher on capital letters
  const char32_t* pairs;
};
constexpr Marked marked[] = {
    {"1.5,12 -0.5,9.7", true, U"ýyÝYćcĆCńnŃNśsŚSźzŹZĺlĹLŕrŔRάαέεήηίιόούυώωΆΑΈΕΉΗΊΙΌΟΎΥΏΩ"},
    {"-2,12 0,9.7 2,12", true, U"čcČCĎDěeĚEňnŇNřrŘRšsŠSŤTžzŽZǎaǍA"},
    {"-2,10.2 -1.4,10.2 -1.4,10.8 -2,10.8 -2,10.2;2,10.2 1.4,10.2 1.4,10.8 2,10.8 2,10.2", true, U"ÿyŸYЁEёeЇIїı"},
    {"-0.2,12 -1.6,9.7;2,12 0.6,9.7", true, U"őoŐOűuŰU"},
    {"@0,10.9,1.3,1.3,0,360", true, U"ůuŮU"},
    {"-0.3,10.2 0.3,10.2 0.3,10.8 -0.3,10.8 -0.3,10.2", true, U"żzŻZėeĖEİIċcĊCġgĠG"},
    {"@0,11.8,1.8,1.8,180,360", true, U"ğgĞGăaĂAйиЙИўуЎУ"},
    {"-1.8,10.6 1.8,10.6", true, U"āaĀAēeĒEīıĪIōoŌOūuŪU"},
    {"1.5,0 0.6,-1.3 0.9,-2.2 2.2,-2.2", false, U"ąaĄAęeĘEįiĮIųuŲU"},
    {"0,0 0,-1.2 1,-2 0,-3 -1,-3", false, U"şsŞSţtŢTģgķkĶKļlĻLņnŅN"},
    {"0.4,-1 0.4,-1.8 -0.2,-3", false, U"șsȘSțtȚT"},
    {"-1.5,4.5 1.5,7.5", false, U"łl"},
    {"-4.7,4.5 -1.2,7.5", false, U"ŁL"},
    {"-3.8,-0.3 3.8,8.3", false, U"øo"},
    {"1.2,10 4.6,10", false, U"đd"},
    {"-5.2,6 -0.8,6", false, U"ÐDĐD"},
    {"4.9,12.5 4.4,10", false, U"ďd"},
    {"2.9,12.5 2.4,10.5", false, U"ťt"},
    {"1.4,12.5 0.9,10.5", false, U"ľl"},
};

// Dividing by `grid` makes a capital letter 1 high. `bearing` is the empty space on each side of a
// drawing, in grid units.
constexpr double grid = 12, bearing = 1.25;

// Reads "4,9,3.75" as {4, 9, 3.75}: from_chars stops at each comma, which ++at then skips. It
// ignores the locale, so the decimal point works on machines that write a decimal comma. Anything
// that isn't a number yields 0.
std::vector<double> numbers(std::string_view text) {
  std::vector<double> all;
  for (const char *at = text.data(), *end = at + text.size(); at < end; ++at) {
    double value = 0;
    at = std::from_chars(at, end, value).ptr;
    all.push_back(value);
  }
  return all;
}

// Appends to what the glyph already has, so that it can draw a letter first and its accent later.
// dx and dy are in grid units. Items must be separated by exactly one space, since the first
// character of each is read without a test for an empty item.
void addStrokes(Glyph& glyph, std::string_view strokes, double dx, double dy) {
  // Returns the part before the separator and removes both from `rest`. If there is none, find()
  // returns npos, which min() limits to the length of the rest; that is returned whole, and the
  // loop ends.
  auto cut = [](std::string_view& rest, char separator) {
    size_t end = std::min(rest.find(separator), rest.size());
    std::string_view part = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    return part;
  };
  while (!strokes.empty()) {
    std::string_view stroke = cut(strokes, ';');
    OdGePoint2dArray points;
    // The tip of 'A' at 4,12 with dx = 1.25 becomes 5.25 / 12 = 0.4375 and 12 / 12 = 1.
    auto add = [&](double x, double y) { points.push_back({(x + dx) / grid, (y + dy) / grid}); };
    while (!stroke.empty()) {
      std::string_view item = cut(stroke, ' ');
      if (item[0] != '@') {
        std::vector<double> p = numbers(item);
        add(p[0], p[1]);
        continue;
      }
      std::vector<double> arc = numbers(item.substr(1));
      // One segment per 15 degrees: a circle gets 24, and the 205 degrees in '2' get 13 slightly
      // longer ones. Short arcs get at least three, to look round. Both ends are included, so that
      // the next item continues exactly where the arc stops.
      int steps = std::max(3, int(std::abs(arc[5] - arc[4]) / 15));
      for (int i = 0; i <= steps; ++i) {
        double angle = (arc[4] + (arc[5] - arc[4]) * i / steps) * OdaPI / 180;
        add(arc[0] + arc[2] * std::cos(angle), arc[1] + arc[3] * std::sin(angle));
      }
    }
    // Accents thus enlarge the box but not the advance. The constructor of StrokeFont relies on
    // the box to see how high a letter is.
    for (OdGePoint2d p : points) glyph.box.addPoint(p);
    glyph.strokes.push_back(std::move(points));
  }
}

// Letters without strokes use the outline of an installed font. Chinese, Japanese and Korean ones fill a square of the
// text's height; others are scaled to the height of the surrounding letters.
Glyph borrowed(char32_t letter) {
  Glyph glyph;
  double width = isWideLetter(letter) ? 1 : 0.75, margin = 0.04;
  if (const Glyph* outline = OdFontTable::fallbackGlyph(letter, glyph.lent.font)) {
    // Fonts differ in their units per em. Dividing by it brings every outline into the same square
    // of side 1, on which the scales below are based.
    const double em = outlineFaceOf(*glyph.lent.font).em;
    glyph.contours = outline->contours;
    for (auto& contour : glyph.contours) {
      for (OdGePoint2d& p : contour) p = {p.x / em, p.y / em};
    }
  }
  OdGeExtents2d ink;
  for (const auto& contour : glyph.contours) {
    for (OdGePoint2d p : contour) ink.addPoint(p);
  }
  if (!ink.isValid()) {  // no font has the letter: draw an empty box
    // The scaling below changes only contours, so this box is given in its final size: as high as
    // a capital and 0.75 or 1 wide, less the margins. The first point is repeated to close it.
    glyph.strokes.push_back({{margin, 0}, {width - margin, 0}, {width - margin, 1}, {margin, 1}, {margin, 0}});
  }
  // The outline is in a square of side 1, in which capital letters are about 0.73 high.
  double scale = isWideLetter(letter) ? 0.98 : 1.37;
  // For wide letters: 0.98 plus 0.01 on each side fills the width of 1, and 0.11 lifts the parts
  // that reach below the baseline.
  OdGeVector2d shift(0.01, 0.11);
  if (!isWideLetter(letter) && ink.isValid()) {
    constexpr double gap = 0.08;
    // Replaces the font's own side spaces by 0.08 each. Ink from 0.05 to 0.55 gives a width of 0.5
    // * 1.37 + 0.16 = 0.845 and a shift of 0.08 - 0.0685 = 0.0115, so that the ink starts at 0.08.
    width = (ink.maxPoint.x - ink.minPoint.x) * scale + 2 * gap;
    shift = {gap - ink.minPoint.x * scale, 0};
  }
  glyph.advance = {width, 0};
  // The same scale and shift that the contours get below, so the two must be changed together.
  glyph.lent.em = scale;
  glyph.lent.shift = shift;
  for (auto& contour : glyph.contours) {
    for (OdGePoint2d& p : contour) p = OdGePoint2d(p.x * scale, p.y * scale) + shift;
  }
  // A fixed frame from the baseline to the height of capitals, not the extent of the ink. Found
  // and missing letters are treated alike.
  glyph.box.addPoint({margin, 0});
  glyph.box.addPoint({width - margin, 1});
  return glyph;
}

// Moves the drawing right by one bearing and adds two to its width: 'A' advances by (8 + 2.5) / 12
// = 0.875, a space by 6 / 12 = 0.5.
Glyph glyphOf(const Drawing& drawing) {
  Glyph glyph;
  addStrokes(glyph, drawing.strokes, bearing, 0);
  glyph.advance = {(drawing.width + 2 * bearing) / grid, 0};
  return glyph;
}

// Makes the glyphs of all tables at construction, as strokes, and borrows other letters as
// outlines when they are first asked for. A glyph therefore has either strokes or contours, and
// whoever draws it must handle both.
class StrokeFont final : public OdFont {
 public:
  // The order of the steps matters, because each takes its base letters from earlier ones: й needs
  // и from `smallCapitals`, and Ά needs the Greek Α from `alike`. The pair tables look them up
  // with at(), which throws if a base letter doesn't exist yet.
  StrokeFont() {
    for (const Drawing& drawing : drawings) glyphs_.emplace(drawing.letter, glyphOf(drawing));
    for (const Accented& accent : accents) {
      for (int i = 0; accent.letters[i]; ++i) {
        if (accent.letters[i] == ' ') continue;
        Glyph glyph = glyphs_[plainLetters[i]];
        bool capital = plainLetters[i] < 'a';
        // The middle of the advance in grid units, for 'A' 0.875 * 12 / 2 = 5.25, the bearing plus
        // half the width. On capitals, 3.5 more puts the lower end of an acute accent at 9.7 + 3.5
        // = 13.2, above their 12. The cedilla has a letter at index 12 and stays at the baseline.
        addStrokes(glyph, accent.strokes, glyph.advance.x * grid / 2, capital && accent.letters[12] == ' ' ? 3.5 : 0);
        glyphs_.emplace(accent.letters[i], std::move(glyph));
      }
    }
    forEachPair(alike, [this](char32_t letter, char32_t other) { glyphs_.emplace(letter, glyphs_.at(other)); });
    forEachPair(smallCapitals, [this](char32_t letter, char32_t capital) {
      glyphs_.emplace(letter, reduced(glyphs_.at(capital), 2.0 / 3));
    });
    // Fractions of the text height. A digit of 12 units shrinks to 5.5; raised it reaches from 6.5
    // to 12, level with capitals, and lowered from -2 to 3.5.
    constexpr double small = 5.5 / 12, high = 6.5 / 12, low = -2.0 / 12;
    forEachPair(raised, [&](char32_t letter, char32_t plain) {
      glyphs_.emplace(letter, reduced(glyphs_.at(plain), small, high));
    });
    forEachPair(lowered, [&](char32_t letter, char32_t plain) {
      glyphs_.emplace(letter, reduced(glyphs_.at(plain), small, low));
    });
    for (const Marked& mark : marked) {
      forEachPair(mark.pairs, [&](char32_t letter, char32_t plain) {
        Glyph glyph = glyphs_.at(plain);
        // Measured rather than told from the letter's case: 'l' is 12 high like a capital, so the
        // accent of ĺ must be raised, too, while on letters of height 8 it stays where it was
        // drawn.
        const bool isHigh = mark.isAbove && glyph.box.maxPoint.y * grid > 11.5;
        addStrokes(glyph, mark.strokes, glyph.advance.x * grid / 2, isHigh ? 3.5 : 0);
        glyphs_.emplace(letter, std::move(glyph));
      });
    }
  }
  const Glyph* glyph(char32_t letter, bool) const override {
    auto at = glyphs_.find(letter);
    // Also stores the empty box of a letter that no font has, so that the search isn't repeated
    // each time the letter occurs.
    if (at == glyphs_.end()) at = glyphs_.emplace(letter, borrowed(letter)).first;
    return &at->second;
  }

 private:
  template <class Use>
  static void forEachPair(const char32_t* pairs, Use use) {
    // The 0 that ends the string must be where a pair would start. With an odd number of
    // characters it would be taken for the second of a pair, and the loop would run past the end.
    for (; pairs[0]; pairs += 2) use(pairs[0], pairs[1]);
  }
  // Scales towards the start of the baseline, then lifts by `rise`, a fraction of the text height
  // rather than grid units. The side spaces shrink with the advance. Contours are not copied, so
  // it suits drawn glyphs, not borrowed ones.
  static Glyph reduced(const Glyph& whole, double part, double rise = 0) {
    Glyph glyph;
    glyph.advance = whole.advance * part;
    for (OdGePoint2dArray stroke : whole.strokes) {
      for (OdGePoint2d& p : stroke) {
        p = {p.x * part, p.y * part + rise};
        glyph.box.addPoint(p);
      }
      glyph.strokes.push_back(std::move(stroke));
    }
    return glyph;
  }

  // Grows in glyph(), which is const, hence mutable. Entries are not removed or replaced, and an
  // unordered_map doesn't move its elements when it grows, so pointers that glyph() has returned
  // stay valid as long as the font. Another container may not keep this promise.
  mutable std::unordered_map<char32_t, Glyph> glyphs_;
};

// Has only the signs of its table. Other characters, such as the digits of a tolerance value, come
// from the built-in font, so one text can mix both, and glyph() doesn't return null for them.
class ToleranceFont final : public OdFont {
 public:
  ToleranceFont() {
    for (const Drawing& drawing : toleranceSigns) glyphs_.emplace(drawing.letter, glyphOf(drawing));
  }
  const Glyph* glyph(char32_t letter, bool vertical) const override {
    auto at = glyphs_.find(letter);
    return at == glyphs_.end() ? OdFontTable::builtIn().glyph(letter, vertical) : &at->second;
  }

 private:
  std::unordered_map<char32_t, Glyph> glyphs_;
};

}  // namespace

// Ranges of Unicode, with both ends included: Korean initial consonants, Chinese radicals up to
// Yi, Korean syllables, compatibility characters, full-width forms and the supplementary
// ideographs. The half-width forms from 0xFF61 to 0xFFDF are left out, so borrowed() gives them a
// width that follows their ink instead of a full square.
bool isWideLetter(char32_t c) {
  return (c >= 0x1100 && c <= 0x115F) || (c >= 0x2E80 && c <= 0xA4CF) || (c >= 0xAC00 && c <= 0xD7A3) ||
         (c >= 0xF900 && c <= 0xFAFF) || (c >= 0xFE30 && c <= 0xFE6F) || (c >= 0xFF00 && c <= 0xFF60) ||
         (c >= 0xFFE0 && c <= 0xFFE6) || (c >= 0x20000 && c <= 0x3FFFD);
}

// Builds a new font on each call, which lives as long as the caller holds the pointer.
std::shared_ptr<const OdFont> OdFontTable::toleranceSigns() { return std::make_shared<ToleranceFont>(); }

// Built by the first call, even if several threads make it at once, and kept until the program
// ends. ToleranceFont can therefore return glyphs of this font as if they were its own.
const OdFont& OdFontTable::builtIn() {
  static const StrokeFont font;
  return font;
}
