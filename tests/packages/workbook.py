#!/usr/bin/python3
"""Workbooks of an independent program.

workbook.py make FILE     writes one with formats, looks, merged cells, formulas and a chart
workbook.py show FILE     tells what it finds there now
"""
import datetime
import sys

import openpyxl
from openpyxl.chart import BarChart, Reference
from openpyxl.styles import Alignment, Font, PatternFill

if sys.argv[1] == "make":
    book = openpyxl.Workbook()
    sheet = book.active
    sheet.title = "Parts"
    for row in (["Name", "Price", "Since"], ["Bolt", 12.5, datetime.date(2024, 2, 29)], ["Nut", -3, None]):
        sheet.append(row)
    sheet["B2"].number_format = '#,##0.00 "€"'
    sheet["A1"].font = Font(name="Arial", size=14, bold=True, underline="single", color="FF0000")
    sheet["A1"].fill = PatternFill("solid", fgColor="FFFF00")
    sheet["A1"].alignment = Alignment(horizontal="center", vertical="top")
    sheet.merge_cells("A5:B6")
    sheet["A5"] = "wide_x000D_\nrow"
    sheet["D2"] = "=B2*2"
    sheet.column_dimensions["B"].width = 20
    sheet.row_dimensions[2].height = 30
    chart = BarChart()
    chart.add_data(Reference(sheet, min_col=2, min_row=1, max_row=3), titles_from_data=True)
    sheet.add_chart(chart, "F2")
    other = book.create_sheet("Locked")
    other["A1"] = 1
    other.protection.sheet = True
    book.save(sys.argv[2])
else:
    book = openpyxl.load_workbook(sys.argv[2])
    sheet = book["Parts"]
    print(sheet["A2"].value, sheet["B2"].value, sheet["B2"].number_format, sheet["D2"].value, sheet["E9"].value,
          sheet["A1"].font.name, len(sheet._charts), sheet.merged_cells, sheet["A3"].value, sep="|")
