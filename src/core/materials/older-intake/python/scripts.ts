/**
 * The Python scripts that identify and read Office packages. Each follows the preamble, and has a self-test by
 * which a runtime that lacks its library is passed over.
 */
import { EXTRACTION_LIMITS } from '../../read-limits'

/**
 * Reaching either number exactly is allowed. The next slide or filled cell ends the reading with a
 * "Truncated" limitation, and what was read until then is still returned.
 */
const { slides: MAX_SLIDES, cells: MAX_CELLS } = EXTRACTION_LIMITS
/**
 * Counts empty positions too, over all sheets together, because a sparse sheet could be scanned
 * for very long without coming near MAX_CELLS. With rows of 1,000 columns the scan stops after 100
 * rows, however few of the cells are filled.
 */
const MAX_CELL_POSITIONS = 100_000
/**
 * Shapes that stand directly on a slide have depth 0, so the contents of eight nested groups are
 * read and a ninth level is left out.
 */
const MAX_GROUP_DEPTH = 8

/**
 * The answer's text is a single word: "docx", "xlsx", "pptx" or "unsupported". A kind counts only
 * if its main part exists and the content types declare exactly the matching type for it; they
 * write part names with a leading slash, so "word/document.xml" is looked up as
 * "/word/document.xml". No part is required of checked_package, so an ordinary ZIP is answered
 * with "unsupported" instead of being refused. Two kinds in one package are refused. Unlike the
 * preamble, the scripts here are not raw templates, so a backslash added to one would have to be
 * doubled.
 */
export const IDENTIFY_SCRIPT = `
MAIN_PARTS = {
    "docx": ("word/document.xml", "wordprocessingml.document"),
    "xlsx": ("xl/workbook.xml", "spreadsheetml.sheet"),
    "pptx": ("ppt/presentation.xml", "presentationml.presentation"),
}
MAIN_TYPE = "application/vnd.openxmlformats-officedocument.%s.main+xml"

def probe():
    memory = io.BytesIO()
    with zipfile.ZipFile(memory, "w") as package:
        package.writestr("probe", "T16")
    return zipfile.ZipFile(memory).read("probe") == b"T16"

def extract(path):
    package = checked_package(path, [])
    names = package.namelist()
    declared = {}
    if "[Content_Types].xml" in names:
        types = ElementTree.fromstring(package.read("[Content_Types].xml"))
        declared = {child.get("PartName"): child.get("ContentType") for child in types}
    found = [
        name for name, (part, kind) in MAIN_PARTS.items()
        if part in names and declared.get("/" + part) == MAIN_TYPE % kind
    ]
    if len(found) > 1:
        raise Refusal("AMBIGUOUS_CONTAINER")
    answer(found or ["unsupported"], [], sys.version.split()[0])

run(probe, extract)
`

/**
 * The children of the body are walked directly, because the library's separate lists of paragraphs
 * and tables would lose the order in which the two alternate. Blank paragraphs are counted but not
 * printed, so a number gives the position among all body paragraphs: if the second of three is
 * blank, the lines say 1 and 3. Tables have a count of their own. The self-test writes a document
 * to memory and reads it back, which needs the library and its default template to work.
 */
export const DOCX_SCRIPT = `
import docx
from docx.oxml.ns import qn
from docx.table import Table
from docx.text.paragraph import Paragraph

def probe():
    document = docx.Document()
    document.add_paragraph("T16 probe")
    document.add_table(rows=1, cols=2).cell(0, 1).text = "TABLE 83"
    again = docx.Document(saved(document))
    return again.paragraphs[0].text == "T16 probe" and again.tables[0].cell(0, 1).text == "TABLE 83"

def extract(path):
    checked_package(path, ["[Content_Types].xml", "word/document.xml"])
    document = docx.Document(path)
    lines, paragraphs, tables = [], 0, 0
    for child in document.element.body:
        if child.tag == qn("w:p"):
            paragraphs += 1
            paragraph = Paragraph(child, document)
            if paragraph.text.strip():
                # A document without a default style gives its paragraphs none.
                style = getattr(paragraph.style, "name", "")
                lines.append("[paragraph %d; style=%s] %s" % (paragraphs, style, paragraph.text))
        elif child.tag == qn("w:tbl"):
            tables += 1
            for cell in filled_cells(Table(child, document)):
                lines.append("[table %d row %d column %d] %s" % (tables, *cell))
    limitation = "Partial: body paragraphs and tables only; images, comments, text boxes, headers and footers are not extracted."
    answer(lines, [limitation], docx.__version__)

run(probe, extract)
`

/**
 * One Reading serves the whole deck, so the table and image numbers run on from slide to slide.
 * Slide headings and image names are lines as well and would satisfy the check for text in answer;
 * has_text therefore records real text separately, and a deck of pictures alone is refused with
 * NO_TEXT. Text is joined from the runs of a paragraph, and its indent shows the outline level:
 * level 0 gets two spaces, level 2 gets six. Groups are entered recursively and keep the same
 * counters. After the last permitted slide the loop stops and names the unread range.
 */
export const PPTX_SCRIPT = `
import pptx
from pptx.enum.shapes import PP_PLACEHOLDER
from pptx.shapes.group import GroupShape
from pptx.shapes.picture import Picture

def probe():
    deck = pptx.Presentation()
    deck.slides.add_slide(deck.slide_layouts[0]).shapes.title.text = "T16 probe"
    return pptx.Presentation(saved(deck)).slides[0].shapes.title.text == "T16 probe"

def role_of(shape):
    if not shape.is_placeholder:
        return "text"
    is_title = shape.placeholder_format.type in (PP_PLACEHOLDER.TITLE, PP_PLACEHOLDER.CENTER_TITLE)
    return "title" if is_title else "body"

class Reading:
    def __init__(self):
        self.lines, self.tables, self.pictures, self.has_text = [], 0, 0, False

    def add_text(self, line):
        self.lines.append(line)
        self.has_text = True

    def add_shapes(self, shapes, depth):
        if depth > ${MAX_GROUP_DEPTH}:
            return
        for shape in shapes:
            if shape.has_text_frame:
                for paragraph in shape.text_frame.paragraphs:
                    text = "".join(piece.text for piece in paragraph.runs)
                    if text.strip():
                        self.add_text("%s[%s] %s" % ("  " * (paragraph.level + 1), role_of(shape), text))
            elif getattr(shape, "has_table", False):
                self.tables += 1
                for cell in filled_cells(shape.table):
                    self.add_text("  [table %d row %d column %d] %s" % (self.tables, *cell))
            elif isinstance(shape, Picture):
                self.pictures += 1
                self.lines.append("  [image %d] %s" % (self.pictures, shape.name or ""))
            elif isinstance(shape, GroupShape):
                self.add_shapes(shape.shapes, depth + 1)

    def add_slide(self, number, slide):
        self.lines.append("[slide %d; layout=%s]" % (number, slide.slide_layout.name))
        self.add_shapes(slide.shapes, 0)
        notes = slide.notes_slide.notes_text_frame if slide.has_notes_slide else None
        if notes is not None and notes.text.strip():
            self.lines.append("[slide %d notes]" % number)
            for line in notes.text.splitlines():
                if line.strip():
                    self.add_text("  %s" % line)

def extract(path):
    checked_package(path, ["[Content_Types].xml", "ppt/presentation.xml"])
    slides = pptx.Presentation(path).slides
    limitations = ["Partial: title/body placeholders, other text boxes (including inside grouped shapes), tables and speaker notes are extracted as text; images are listed by shape name only (pixel content is not described), merged table cells are not detected, and charts, SmartArt, headers/footers and animations are not extracted."]
    reading = Reading()
    for number, slide in enumerate(slides, 1):
        if number > ${MAX_SLIDES}:
            limitations.append("Truncated: slides %d-%d unread (first %d slides extracted)." % (number, len(slides), ${MAX_SLIDES}))
            break
        reading.add_slide(number, slide)
    if not reading.has_text:
        raise Refusal("NO_TEXT")
    answer(reading.lines, limitations, pptx.__version__)

run(probe, extract)
`

/**
 * The workbook is opened twice because openpyxl gives either the formulas or the results last
 * saved with them; add_cells walks both copies in step and pairs the cells by position. A formula
 * =1+2 without a saved result becomes "formula==1+2; cached=UNCALCULATED". Other values are
 * printed with repr, which keeps the text '5' apart from the number 5. Merged regions come
 * straight from the sheet XML, since read-only mode does not offer them; their lines stand first,
 * name the part instead of the sheet title, and do not count towards the cell limits.
 */
export const XLSX_SCRIPT = `
import openpyxl

MERGE_CELL = "{http://schemas.openxmlformats.org/spreadsheetml/2006/main}mergeCell"

def load(source, data_only):
    return openpyxl.load_workbook(source, read_only=True, keep_links=False, data_only=data_only)

def probe():
    book = openpyxl.Workbook()
    book.active["A1"] = "T16 probe"
    book.active["A2"] = "=1+2"
    book.active.merge_cells("B1:C1")
    sheet = load(saved(book), False).active
    return sheet["A1"].value == "T16 probe" and sheet["A2"].value == "=1+2"

def merged_regions(package):
    for name in package.namelist():
        if name.startswith("xl/worksheets/") and name.endswith(".xml"):
            for region in ElementTree.fromstring(package.read(name)).iter(MERGE_CELL):
                yield "[%s merged region] %s" % (name, region.get("ref", "unknown"))

def value_of(cell, cached):
    if cell.data_type != "f":
        return repr(cell.value)
    # An array formula is an object that holds its text.
    formula = getattr(cell.value, "text", cell.value)
    return "formula=%s; cached=%s" % (formula, "UNCALCULATED" if cached.value is None else repr(cached.value))

def add_cells(lines, formulas, values):
    """Gives the limitations of a scan that stopped early."""
    positions, filled = 0, 0
    for sheet, cached_sheet in zip(formulas.worksheets, values.worksheets):
        lines.append("[sheet] " + sheet.title)
        # The size that a sheet states may be wrong, in either direction.
        sheet.reset_dimensions()
        cached_sheet.reset_dimensions()
        for row, cached_row in zip(sheet.iter_rows(), cached_sheet.iter_rows()):
            for cell, cached in zip(row, cached_row):
                positions += 1
                if positions > ${MAX_CELL_POSITIONS}:
                    return ["Truncated: scanned cell positions exceeded ${MAX_CELL_POSITIONS}; remaining ranges/sheets unread."]
                if cell.value is None:
                    continue
                filled += 1
                if filled > ${MAX_CELLS}:
                    return ["Truncated at sheet %s %s: remaining cells and subsequent sheets unread (${MAX_CELLS} nonempty cell limit)." % (sheet.title, cell.coordinate)]
                lines.append("[%s!%s] %s" % (sheet.title, cell.coordinate, value_of(cell, cached)))
    return []

def extract(path):
    lines = list(merged_regions(checked_package(path, ["[Content_Types].xml", "xl/workbook.xml"])))
    formulas, values = load(path, False), load(path, True)
    limitations = ["Partial: cell values/formulas only; charts, images, formatting and external links are not interpreted. Formulas are never executed."]
    limitations += add_cells(lines, formulas, values)
    formulas.close()
    values.close()
    answer(lines, limitations, openpyxl.__version__)

run(probe, extract)
`
