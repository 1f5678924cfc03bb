/*
 * Makes a Word document, a workbook and a presentation in memory with the libraries that write
 * those formats. Each takes a text to place among its other content, by default a script element
 * spelled out as plain text, which a viewer must not take for markup.
 */
import { Document, ExternalHyperlink, HeadingLevel, Packer, Paragraph, TextRun } from 'docx';
import PptxGenJS from 'pptxgenjs';
import writeXlsxFile from 'write-excel-file/node';
import { photo } from './photos';

const HOSTILE_TEXT = '<script>alert(1)</script>';

/** With a link to the web and one that would run. */
export function wordDocument(text = HOSTILE_TEXT): Promise<Buffer> {
  const link = (text: string, address: string) =>
    new ExternalHyperlink({ link: address, children: [new TextRun(text)] });
  const children = [
    new Paragraph({ text: '季度报告', heading: HeadingLevel.HEADING_1 }),
    new Paragraph({ children: [new TextRun({ text: '收入增长', bold: true })] }),
    new Paragraph(text),
    new Paragraph({ children: [link('官网', 'https://zyvo.example/')] }),
    new Paragraph({ children: [link('陷阱', 'javascript:alert(1)')] }),
  ];
  return Packer.toBuffer(new Document({ sections: [{ children }] }));
}

export function workbook(text = HOSTILE_TEXT): Promise<Buffer> {
  // Months count from 0, so this is 8 March 2026; UTC keeps the day the same in every time zone.
  const day = { value: new Date(Date.UTC(2026, 2, 8)), type: Date, format: 'yyyy-mm-dd' };
  // The sum is 0.30000000000000004 in floating point, a cell value that needs rounding to read as
  // 0.3.
  return writeXlsxFile([
    {
      sheet: '预算',
      data: [
        ['名称', '金额', '日期'],
        [text, 0.1 + 0.2, day],
      ],
    },
    { sheet: '备注', data: [['第二张表']] },
  ]).toBuffer();
}

/** Eleven slides, so that their order is not that of their names. */
export async function presentation(text = HOSTILE_TEXT): Promise<Buffer> {
  const slides = new PptxGenJS();
  const first = slides.addSlide().addText(text, { x: 1, y: 1 });
  first.addTable([[{ text: '甲' }, { text: '乙' }]], { x: 1, y: 2 });
  first.addImage({ data: `image/jpeg;base64,${(await photo(1, 240, 160)).toString('base64')}` });
  // Sorted by name, slide10 and slide11 would come before slide2.
  for (let number = 2; number <= 11; number++) slides.addSlide().addText(`第${number}页`, { y: 1 });
  return (await slides.write({ outputType: 'nodebuffer' })) as Buffer;
}
